/** The column beside the stage: how the scale is found, what was measured, how it is shown. */

import { useMemo } from 'preact/hooks';
import { safeColor } from '../../../core/values/colors';
import { formatNumber } from '../../../core/values/numbers';
import {
  Badge,
  Button,
  cx,
  Field,
  Hint,
  Notice,
  NumberInput,
  type Option,
  observable,
  quietEmoji,
  Section,
  Segmented,
  Select,
  SmallButton,
  TextInput,
  useObservable,
} from '../../../ui';
import type { Method } from '../model/geometry';
import { interaction } from '../model/interaction';
import { type MesuroShape, PERMIT_AREA } from '../model/metrics';
import { doubtAbout } from '../model/precision';
import {
  confirmFourCalibration,
  deleteShape,
  onFourDimInput,
  onShapeColorSettingChange,
  renameShape,
  restartReference,
  selectShapeRow,
  setFourPreset,
  startFourPointClickCapture,
  switchMode,
} from '../model/tools';
import { metricsOf, settings, typedSize, workspace } from '../model/workspace';

const METHODS: readonly Option<Method>[] = [
  { value: 'two', label: '2점 기준선 측정', note: '정면 사진 · 두 점 기준' },
  { value: 'four', label: '4점 기준점 측정', note: '가로·세로 · 원근 투시각 연동' },
  { value: 'front', label: '정면 비례 측정', note: '가로 또는 세로 한 선분' },
  { value: 'persp', label: '원근 비례 측정', note: '평행 두 기준선 + 교차선' },
];

/**
 * Keyed by Method, so that a new method doesn't compile until it has a guide.
 */
const MODE_GUIDES: Record<Method, string> = {
  two: '길이를 알고 있는 정면 기준 구간(출입문 폭, 벽돌, 기존 간판 등)의 양 끝점을 드래그한 뒤 실제 길이(mm)를 입력하세요.',
  four: '화면의 빨간 네 모서리(좌측위·우측위·좌측아래·우측아래)를 기준 사각형에 맞추고 가로·세로(mm)를 입력하세요.\n적용 후 [▭ 사각형]을 그리면 원근 각도로 생성되며, 네 꼭짓점(□)을 각각 마우스로 잡아 돌출·경사 모서리에도 자유롭게 맞출 수 있습니다!',
  front: '정면 사진에서 가로 또는 세로 기준 선분 하나를 드래그해 비례 스케일을 지정합니다.',
  persp:
    '같은 실제 길이를 가진 가까운 기준선과 먼 기준선 2개를 차례로 긋고, 교차 방향 기준선 1개를 그어 원근을 보정합니다.',
};

/**
 * Label, width and height in millimetres, in the order in which setFourPreset takes them. The
 * label is also the key of its button.
 */
const SIZE_PRESETS = [
  ['🚪외여닫이문 900×2100', 900, 2100],
  ['🪟유리문/창 1000×2100', 1000, 2100],
  ['🚪양개문 1800×2100', 1800, 2100],
  ['🚗신형번호판 520×110', 520, 110],
  ['🚩배너 600×1800', 600, 1800],
  ['📦4×8원판 1220×2440', 1220, 2440],
] as const;

function ReferenceSize() {
  // What is typed lives in an observable of its own, apart from the workspace. Each field reports
  // only its own side, so typing a width leaves the height alone. Enter in either field does the
  // same as the button below.
  const { width, height } = useObservable(typedSize);
  return (
    <div class="mesuro-reference">
      <header>
        <h4>🔲 4점 기준면 실제 규격 입력</h4>
        <SmallButton
          title="화면에서 4개 모서리를 직접 클릭해서 새로 지정합니다"
          onClick={startFourPointClickCapture}
        >
          4점 직접 찍기
        </SmallButton>
      </header>
      <Hint>
        빨간 모서리 좌측위·우측위·좌측아래·우측아래를 기준 물체에 맞춘 뒤 실제 가로·세로를 입력하세요.
      </Hint>
      <div class="form-grid" style="--columns: 2">
        <Field label="가로 폭 (mm)">
          <NumberInput
            keepEmpty
            value={width}
            onChange={(width) => onFourDimInput({ width })}
            onEnter={confirmFourCalibration}
          />
        </Field>
        <Field label="세로 높이 (mm)">
          <NumberInput
            keepEmpty
            value={height}
            onChange={(height) => onFourDimInput({ height })}
            onEnter={confirmFourCalibration}
          />
        </Field>
      </div>
      <div class="choice-chips">
        {SIZE_PRESETS.map(([label, width, height]) => (
          <button key={label} onClick={() => setFourPreset(width, height)}>
            {quietEmoji(label)}
          </button>
        ))}
      </div>
      <Button variant="primary" class="mesuro-confirm" onClick={confirmFourCalibration}>
        ✅ 4점 원근 기준 적용 (이후 사각형 자동 원근각 연동)
      </Button>
    </div>
  );
}

function MethodSection() {
  // The chosen method and the calibration in force are two things: the cards and the guide follow
  // the mode, the badge follows the type of the calibration. A method can be chosen long before
  // there is a scale, and the badge then still warns.
  const mode = useObservable(workspace, (work) => work.mode);
  const scale = useObservable(workspace, ({ cal }) => cal?.type);
  const { axis } = useObservable(settings);
  const badge = !scale ? '기준 미설정' : scale === 'four' ? '4점 원근 보정됨' : '스케일 보정됨';
  return (
    <Section title="01 / 측정 방법 선택" actions={<Badge tone={scale ? 'success' : 'warn'}>{badge}</Badge>}>
      <Segmented
        class="mesuro-methods"
        variant="cards"
        value={mode}
        onChange={switchMode}
        options={METHODS}
      />
      <Hint class="mesuro-guide">{MODE_GUIDES[mode]}</Hint>
      {mode === 'four' && <ReferenceSize />}
      <div class="toolbar-row">
        <Button onClick={restartReference}>🎯 기준점 재지정</Button>
        <Select
          aria-label="그리기 방향"
          title="그리기 방향 고정 (4점 원근 모드에서는 벽면 소실점 수평·수직 각도를 따라갑니다)"
          value={axis}
          onChange={(axis) => settings.patch({ axis })}
          options={{ free: '그리기: 자유 방향', h: '그리기: 벽면 수평 고정', v: '그리기: 벽면 수직 고정' }}
        />
      </div>
    </Section>
  );
}

/** What the sizes are shown for. All of them change while the reference is dragged: ten times a second is enough. */
const shownScale = observable(workspace.get().cal);
/**
 * The timer of a delayed update, or undefined when none is due; the subscription below relies on
 * that to tell the two apart.
 */
let pending: ReturnType<typeof setTimeout> | undefined;
/**
 * Runs both at once and from the timer. Clearing first keeps a delayed update from following an
 * immediate one, and resetting the variable lets the next drag step plan a new one. The
 * calibration is read only now, so the latest one is shown, not the one that set the timer off.
 */
function showScale(): void {
  clearTimeout(pending);
  pending = undefined;
  shownScale.set(workspace.get().cal);
}
// Subscribed once for the life of the module, not per component, so that all sizes share one
// timer.
workspace.on(() => {
  // During a drag of the reference the first change starts the timer and later ones leave it
  // running. Changes at 0, 30 and 60 ms thus give one update at 100 ms with the newest scale.
  // Restarting the timer each time would hold the sizes back until the pointer rests.
  if (interaction.get().dragState?.kind !== 'ref_corner') showScale();
  else if (workspace.get().cal !== shownScale.get()) pending ??= setTimeout(showScale, 100);
});

interface ShapeRowProps {
  shape: MesuroShape;
  /**
   * Part of the memo's key because the handlers capture it: when the first row is deleted, the
   * second becomes row 0, and an old handler would rename or delete its neighbour.
   */
  index: number;
  isSelected: boolean;
}

/** It follows the scale by itself, so that the row stays as it is. */
function ShapeSize({ shape }: { shape: MesuroShape }) {
  // Both results are ignored: metricsOf is given the shape alone, so these two lines are what
  // renders the size again when the scale or the rounding changes.
  useObservable(shownScale);
  useObservable(settings, ({ rounding }) => rounding);
  const { ok, specText } = metricsOf(shape);
  return <span class="mesuro-size">{ok ? specText : '미보정'}</span>;
}

/** Only what has changed is rebuilt: the others stay as they are while one shape is dragged. */
const ShapeRow = ({ shape, index, isSelected }: ShapeRowProps) =>
  useMemo(
    () => (
      <li
        class={cx(isSelected && 'active')}
        onClick={(event) => {
          // Clicks in the name field or on the delete button don't select the row. Without the
          // test a deletion would bubble up and select an index that now belongs to another shape
          // or to none. closest also catches a click on something inside the button.
          if (!(event.target as Element).closest('input, button')) selectShapeRow(index);
        }}
      >
        <span class="dot" style={{ background: safeColor(shape.color) }} />
        <TextInput aria-label="명칭" value={shape.name} onChange={(name) => renameShape(index, name)} />
        <ShapeSize shape={shape} />
        <SmallButton icon="✕" title="삭제" onClick={() => deleteShape(index)} />
      </li>
    ),
    [shape, index, isSelected],
  );

function ResultsSection() {
  const shapes = useObservable(workspace, (work) => work.shapes);
  const selectedIdx = useObservable(workspace, (work) => work.selectedIdx);
  // As in ShapeSize, only the rendering matters here. It follows the slowed scale, so the figures
  // and the rows change together while the reference is dragged.
  useObservable(shownScale);
  useObservable(settings);
  // An index that fits no shape falls back to the last one in the list, so there are figures to
  // see without selecting anything. With no shapes at all it is undefined, and every figure
  // becomes a dash.
  const shown = shapes[selectedIdx] ?? shapes.at(-1);
  const metrics = shown && metricsOf(shown);
  // Zero counts as absent, like undefined: a size that a shape doesn't have reads as a dash and
  // not as 0 mm.
  const mm = (value = 0) => (value ? `${formatNumber(value)} mm` : '—');
  // Asked only for a shape that could be measured; without valid metrics the value is falsy and no
  // warning appears.
  const doubt = shown && metrics?.ok && doubtAbout([shown], workspace.get());
  // The area keeps four decimals, so a door of 900 × 2100 mm reads 1.8900. The labels serve as
  // keys and have to differ.
  const figures = [
    ['가로 / WIDTH', mm(metrics?.widthMm)],
    ['세로 / HEIGHT', mm(metrics?.heightMm)],
    ['면적 / AREA', metrics?.areaSqm ? `${metrics.areaSqm.toFixed(4)} ㎡` : '—'],
    ['길이 / 둘레', mm(metrics?.perimeterMm)],
  ];
  // The permit notice looks at the area of the one shape shown above, not at the sum of all
  // shapes.
  return (
    <Section title="02 / 측정 결과" actions={<Badge>{shapes.length}개</Badge>}>
      <dl class="mesuro-figures">
        {figures.map(([label, value]) => (
          <div key={label}>
            <dt>{quietEmoji(label)}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      {doubt && <Notice tone="warn">{`📏 ${doubt}`}</Notice>}
      {metrics && metrics.areaSqm >= PERMIT_AREA && (
        <Notice tone="warn">🏛️ 면적 5㎡ 이상 — 옥외광고물 표시허가/신고 대상 여부를 확인하세요.</Notice>
      )}
      {shapes.length > 0 && (
        <ul class="mesuro-shapes">
          {shapes.map((shape, i) => (
            <ShapeRow key={shape.id} shape={shape} index={i} isSelected={i === selectedIdx} />
          ))}
        </ul>
      )}
    </Section>
  );
}

function DisplaySection() {
  const shown = useObservable(settings);
  // Gives a select its value and its handler for one setting. The type parameter ties the two
  // together, so that options of the wrong type don't compile. It fits settings that are stored
  // just as the select holds them. The shape colour goes through a function of its own instead,
  // and the summary table has to be translated between a boolean and 'on' or 'off'.
  const bind = <K extends keyof typeof shown>(key: K) => ({
    value: shown[key],
    // Patches a single key, so the other settings keep their values.
    onChange: (value: (typeof shown)[K]) => settings.patch({ [key]: value }),
  });
  return (
    <Section title="03 / 표시 및 돋보기 설정">
      <div class="form-grid" style="--columns: 2">
        <Field label="돋보기 루페">
          <Select
            {...bind('magnifier')}
            options={[
              { value: 3.2, label: '켜기 (3.2배 정밀)' },
              { value: 4.5, label: '켜기 (4.5배 초정밀)' },
              { value: 0, label: '끄기' },
            ]}
          />
        </Field>
        <Field label="십자선 커서">
          <Select
            {...bind('crosshair')}
            options={{ normal: '기본 십자선', full: '화면 전체 십자선', off: '숨김' }}
          />
        </Field>
        <Field label="기준선 색상">
          <Select
            {...bind('referenceColor')}
            options={{
              '#ff3b3b': '빨간색 (표준)',
              '#ffe43b': '노란색',
              '#38bdf8': '하늘색',
              '#ffffff': '백색',
            }}
          />
        </Field>
        <Field label="측정 도형 색상">
          <Select
            value={shown.shapeColor}
            onChange={onShapeColorSettingChange}
            options={{
              '#46e5a3': '민트 그린 (표준)',
              '#38bdf8': '시안 블루',
              '#fde047': '골드 옐로우',
              '#fb7185': '코랄 레드',
              '#ffffff': '화이트',
            }}
          />
        </Field>
        <Field label="선 굵기 (px)">
          <input
            type="number"
            min={1}
            max={8}
            step={0.5}
            value={shown.lineWidth}
            onChange={({ currentTarget }) => {
              // The limits and the step of the field do the checking: 2.5 is stored, while 2.3 and
              // 9 are not, and the last good width stays in force. An empty field passes
              // checkValidity because it isn't required, but its valueAsNumber is NaN, hence the
              // second test.
              if (currentTarget.checkValidity() && currentTarget.value)
                settings.patch({ lineWidth: currentTarget.valueAsNumber });
            }}
          />
        </Field>
        <Field label="표시 단위 반올림">
          <Select
            {...bind('rounding')}
            options={[
              { value: 1, label: '1 mm 정밀' },
              { value: 5, label: '5 mm 단위' },
              { value: 10, label: '10 mm (1cm)' },
              { value: 100, label: '100 mm' },
            ]}
          />
        </Field>
        <Field label="사각형 표기 항목">
          <Select
            {...bind('rectLabels')}
            options={{ full: '가로·세로 + 면적·둘레', wh: '가로·세로 치수만' }}
          />
        </Field>
        <Field label="내보내기 요약표">
          <Select
            value={shown.hasStamp ? 'on' : 'off'}
            onChange={(value) => settings.patch({ hasStamp: value === 'on' })}
            options={{ on: '우측하단 규격표 포함', off: '규격표 숨김' }}
          />
        </Field>
      </div>
    </Section>
  );
}

/**
 * Nothing is passed down: each section observes the shared state by itself, so they can be moved
 * or left out independently.
 */
export const Inspector = () => (
  <aside class="mesuro-inspector">
    <MethodSection />
    <ResultsSection />
    <DisplaySection />
  </aside>
);
