/** Two drawn shop fronts to practise on. */
import type { ComponentChildren } from 'preact';
import { renderToString } from 'preact-render-to-string';
import { loadPhotoFromDataUrl } from '../model/photo';
import { notify, rebuildCalibration, typedSize, update } from '../model/workspace';

type SampleKind = 'persp' | 'front';

/**
 * Gives the drawing as a data URL. The text has to be percent-encoded, because the # of a colour
 * would otherwise start the URL's fragment and cut the picture off. Width and viewBox agree, so
 * one drawing unit is one picture pixel.
 */
function pictureUrl(height: number, content: ComponentChildren): string {
  const svg = (
    <svg xmlns="http://www.w3.org/2000/svg" width="1280" height={height} viewBox={`0 0 1280 ${height}`}>
      <title>연습용 상가</title>
      <rect width="1280" height={height} fill="#1e293b" />
      <g
        font-family="Pretendard, Malgun Gothic, Noto Sans KR, Noto Sans CJK KR, sans-serif"
        font-weight="700"
        text-anchor="middle"
      >
        {content}
      </g>
    </svg>
  );
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(renderToString(svg))}`;
}

/**
 * Corners in picture pixels, clockwise from the top left. The same points draw the red outline and
 * become the reference, so the two stay on top of each other when a corner is changed.
 */
const DOOR = [
  { x: 336, y: 400 },
  { x: 660, y: 428 },
  { x: 652, y: 755 },
  { x: 340, y: 735 },
];

const PERSPECTIVE = () =>
  pictureUrl(
    900,
    <>
      <polygon points="140,120 1120,240 1080,820 160,760" fill="#cbd5e1" />
      <polygon points="330,210 920,282 908,430 335,380" fill="#0f172a" />
      <text x="625" y="335" transform="rotate(5.5 625 335)" font-size="30" fill="#f8fafc">
        상단 간판 시공 예정 영역
      </text>
      <polygon points="680,430 906,450 896,770 672,756" fill="#94a3b8" />
      <polygon
        points={DOOR.map(({ x, y }) => `${x},${y}`).join(' ')}
        fill="#ffffff"
        stroke="#ef4444"
        stroke-width="4"
      />
      <text x="497" y="570" font-size="26" fill="#0f172a">
        기준 유리문
      </text>
      <text x="497" y="608" font-size="24" fill="#b91c1c">
        1,000 × 2,100 mm
      </text>
    </>,
  );

/**
 * A reference line across the door spans 210 units for 900 mm. By that ratio the sign, 840 units
 * wide, measures 840 × 900 / 210 = 3600 mm.
 */
const FRONTAL = () =>
  pictureUrl(
    840,
    <>
      <rect x="160" y="90" width="960" height="670" fill="#e2e8f0" />
      <rect x="220" y="140" width="840" height="170" fill="#0f172a" />
      <text x="640" y="225" font-size="52" fill="#fde047">
        달빛베이커리
      </text>
      <text x="640" y="275" font-size="24" fill="#cbd5e1">
        전면간판 영역
      </text>
      <rect x="260" y="380" width="210" height="380" fill="#ffffff" stroke="#ef4444" stroke-width="4" />
      <text x="365" y="580" font-size="22" fill="#b91c1c">
        출입문 900×2100
      </text>
      <rect x="520" y="380" width="500" height="260" fill="#bae6fd" />
    </>,
  );

/**
 * Each picture is a function, so nothing is rendered until it is called.
 */
export const SAMPLES = [
  {
    kind: 'persp',
    picture: PERSPECTIVE,
    title: '01 · 측면 원근 상가 (4점 투시 테스트)',
    text: '하단 유리문(1000×2100)에 4점을 맞추고 상단 간판 사각형을 그려보세요!',
  },
  {
    kind: 'front',
    picture: FRONTAL,
    title: '02 · 정면 상가 파사드 (2점 비례 테스트)',
    text: '출입문 가로폭(900mm) 기준선으로 상단 간판 규격을 즉시 측정합니다.',
  },
] as const;

export async function loadSampleKind(kind: SampleKind): Promise<void> {
  update({ mode: kind === 'persp' ? 'four' : 'two' });
  // The frontal sample ends here even when it has loaded, since its reference line is left for the
  // user to draw. A failed load ends either kind, so no door corners are set without their
  // picture.
  if (!(await loadPhotoFromDataUrl(kind === 'persp' ? PERSPECTIVE() : FRONTAL())) || kind === 'front') return;
  typedSize.set({ width: 1000, height: 2100 });
  update({ refPts: DOOR, refW: 1000, refH: 2100 });
  // Comes after the corners and their size are in the workspace, as the calibration is built from
  // them.
  rebuildCalibration(true);
  update({ tool: 'rect', isReferenceSet: true });
  notify('4점 원근 기준(1,000×2,100mm)이 세팅되었습니다! 상단 간판 영역에 사각형을 드래그해 보세요.');
}
