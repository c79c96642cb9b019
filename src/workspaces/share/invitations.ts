/** The links and messenger texts that invite a device into a workspace. */
import type { Workspace } from '../enter';

export type LinkRole = 'staff' | 'admin';

/**
 * Leaves out parameters with an empty value, so a firm without a passcode gets no `pass=`. Values
 * are encoded and names are not, which suits the fixed names used here: id `a&b`, no user and role
 * `staff` give `?ws=a%26b&role=staff`.
 */
function link(base: string, parameters: Record<string, string>): string {
  const query = Object.entries(parameters)
    .filter(([, value]) => value)
    .map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
  // The base may bring a query of its own, which is cut off: a second `?` would make `ws` part of
  // the old parameter's value.
  return `${base.split('?')[0]}?${query.join('&')}`;
}

/** The only link without the passcode. */
export const plainLink = (base: string, { id }: Workspace) => link(base, { ws: id });

/**
 * An empty `user` drops out of the link, and the device that opens it gets no name from it.
 */
export const connectLink = (base: string, { id, passcode }: Workspace, user: string, role: LinkRole) =>
  link(base, { ws: id, user, role, pass: passcode });

/**
 * Its link names neither user nor role, unlike `connectLink`.
 */
export const invitationText = (base: string, { id, name, passcode }: Workspace) =>
  [
    '🗓️ [누브라 AI 비서 실시간 공유 초대]',
    `• 회사 · 팀 이름: ${name || '내 달력'}`,
    `• 회사 전용코드: ${id}`,
    `• 바로 접속 링크: ${link(base, { ws: id, pass: passcode })}`,
  ].join('\n');

export interface Guide {
  workspace: Workspace;
  role: LinkRole;
  /**
   * Its scheme also decides which steps `shareGuide` prints.
   */
  connectUrl: string;
  /** Empty where the deployment has none: its lines are then left out. */
  installerUrl: string;
  /**
   * Read by `installerGuide` alone, which leaves out its line when it is empty.
   */
  landingUrl: string;
}

const ADMIN_LABEL = '대표·관리자용 (전체 열람)';

/**
 * Prints `installerUrl` without asking whether there is one, so the caller has to check first, as
 * `withInstaller` does.
 */
export const installerGuide = ({ workspace, role, connectUrl, installerUrl, landingUrl }: Guide) =>
  [
    '[누브라 AI 비서 — Windows PC 설치판 다운로드 안내]',
    `회사 캘린더: ${workspace.name || '우리 회사'}`,
    `연결할 회사 전용코드: ${workspace.id}`,
    `접속 권한: ${role === 'admin' ? ADMIN_LABEL : '직원 공유용 (일정·채팅 실시간 공유 / 매출·견적 숨김)'}`,
    '',
    '▶ 1) Windows PC 설치파일 바로 다운로드:',
    installerUrl,
    ...(landingUrl ? [`(소개·설치 안내 페이지: ${landingUrl})`] : []),
    '',
    '▶ 2) 설치 후 방 연결 방법:',
    '① 다운받은 zip 파일 압축을 풀고 [누브라AI비서_설치파일.exe] 실행',
    `② 프로그램 실행 후 상단 [📱 QR·직원공유] 또는 방 연결 화면에 회사 전용코드 [${workspace.id}] 입력!`,
    `(모바일/웹 바로 열기: ${connectUrl})`,
  ].join('\n');

/** Over plain HTTP a browser offers no installation, and the address is known in the office alone. */
const isServedByPc = (url: string) => url.startsWith('http:');

export function shareGuide({ workspace, role, connectUrl, installerUrl }: Guide): string {
  // Goes into the text only where there is an address. The empty last entry parts it from the next
  // method.
  const installer = [
    '▶ 방법 1) Windows PC 누브라 설치파일 다운로드:',
    installerUrl,
    `(압축 해제 → 누브라AI비서_설치파일.exe 실행 → 회사 전용코드 [${workspace.id}] 입력)`,
    '',
  ];
  // The heading says "방법 2)" only when the installer comes before it as the first method.
  const steps = isServedByPc(connectUrl)
    ? [
        `▶ ${installerUrl ? '방법 2) ' : ''}설치 없이 브라우저로 바로 열기:`,
        '1) 사무실 와이파이에 연결한 뒤 위 링크를 누르기 (초대한 PC가 켜져 있을 때 열립니다)',
        '2) 브라우저 메뉴 → [홈 화면에 추가] → 다음부터 아이콘으로 열기',
      ]
    : [
        `▶ ${installerUrl ? '방법 2) ' : ''}설치 없이 브라우저/바탕화면 앱(PWA)으로 바로 열기:`,
        '1) 위 자동연결 링크를 크롬·엣지·네이버 웨일로 열기',
        '2) 주소창 오른쪽 [앱 설치] 아이콘 클릭 → 바탕화면 아이콘 생성!',
      ];
  return [
    '[누브라 AI 비서 — 실시간 공유 달력]',
    `회사 캘린더: ${workspace.name || '우리 회사'} (회사 전용코드: ${workspace.id})`,
    `권한: ${role === 'admin' ? ADMIN_LABEL : '직원 공유용 (일정·시공·채팅 실시간 공유 / 매출 숨김)'}`,
    `웹/모바일 자동연결 링크: ${connectUrl}`,
    '',
    ...(installerUrl ? installer : []),
    ...steps,
  ].join('\n');
}
