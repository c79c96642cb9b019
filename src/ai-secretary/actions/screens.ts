/** Opens the program's screens by the short names that sentences and models use. */
import { openAiApiKeyWizard } from '../../ai-engine/screens/wizard';
import { backUpNow } from '../../backups/save';
import { eventDraft } from '../../calendar/event-modal/draft';
import { taken } from '../../calendar/event-modal/form';
import { mayLeaveForm, openEventModal } from '../../calendar/event-modal/open';
import { callCommand } from '../../core/command';
import { state } from '../../core/state';
import { canManageUsers } from '../../core/user/rights';
import { today } from '../../core/values/dates';
import { openGiroBillManagerModal } from '../../giro/centre';
import { openErpPartyModal, partyDraft } from '../../ledger/party/editor-commands';
import { formForParty } from '../../ledger/party/party-form';
import { openQuoteStatementManagerModal } from '../../quotes/studio/open';
import { MENU_ENTRIES } from '../../shell/menu';
import { menuActionOf, studioSidebarNav, switchTab, tabOf } from '../../shell/navigation';
import { openPurchaseStatementManagerModal } from '../../statements/manager';
import { openPsmBatchEmailModal } from '../../taxmail/batch/session';
import { openPsmHometaxExcelModal } from '../../taxmail/hometax/commands';
import { openPsmAutoScheduleModal } from '../../taxmail/schedule/manager/form';
import { openWorkspaceShareCenter } from '../../workspaces/workspace-modal';
import { say } from '../conversation';
import type { IntentOf } from '../intent';
import { canAccessFinanceForAi } from '../money/rights';
import { bold, button, buttons, paragraph } from '../parts';
import { drawer } from '../screen/panel';
import { MENU_SCREENS, type RichText, type ScreenKey } from '../types';
import { openMailRules } from './directory';
import { endOf } from './events/times';

/**
 * Translates a screen's short name into the call that opens it, and guards the screens that show
 * money. A sentence arrives at `openScreen`, which announces the screen, passes through
 * `openScreenIfAllowed` for the finance right, and ends at `openTargetModal`, which calls the
 * opener from this table and makes room in the drawer. Openers receive party and month, and take
 * only what they need. The entries for `MENU_SCREENS` are spread in last, so they would replace
 * one of the same name above them. Backups and tips are answered separately.
 */
const SCREENS: Record<ScreenKey, (party: string, month?: string) => unknown> = {
  hometax: (_party, month) => openPsmHometaxExcelModal(month),
  batch_email: (party, month) => openPsmBatchEmailModal(party, month),
  auto_schedule: (party) => openMailRules(party),
  email_history: () => openPsmAutoScheduleModal({ initialTab: 'history' }),
  sales: (party) => openPurchaseStatementManagerModal(party, 'sales'),
  purchase: (party) => openPurchaseStatementManagerModal(party, 'purchase'),
  quote: (party) => openQuoteStatementManagerModal(party),
  giro: () => openGiroBillManagerModal(''),
  // Does nothing when the menu has no action under this key.
  photo_report: () => menuActionOf('photo_report')?.(),
  // Opens the editor first and then puts in a form for this party as a sales party, so the draft
  // that stands at the end is the one set here.
  new_client(party) {
    openErpPartyModal(party);
    partyDraft.set(formForParty(party, 'sales'));
  },
  invite: () => openWorkspaceShareCenter(),
  ai_key: () => openAiApiKeyWizard(true),
  chat: () => callCommand('toggleOfficeChatPanel', true),
  // Starts on the day selected in the calendar, or on today when none is selected.
  new_event: () => openEventModal(null, state.selectedDate || today()),
  ocr: () => studioSidebarNav('ocr'),
  users: () => switchTab('users'),
  backups: () => switchTab('audit'),
  settings: () => switchTab('settings'),
  ...(Object.fromEntries(
    MENU_SCREENS.map((key) => [key, () => (tabOf(key) ? switchTab(key) : menuActionOf(key)?.())]),
  ) as Record<(typeof MENU_SCREENS)[number], () => void>),
};

/**
 * Read by both `openScreen` and `openScreenIfAllowed`. A key that isn't listed here opens without
 * asking for the finance right, so a new screen that shows amounts has to be added.
 */
const FINANCE_SCREENS = new Set<ScreenKey>([
  'hometax',
  'batch_email',
  'auto_schedule',
  'email_history',
  'sales',
  'purchase',
  'quote',
  'new_client',
]);

/**
 * `Object.hasOwn` looks at the table's own keys only. With `in`, a model's word such as
 * "constructor" would be found on the prototype and then called as if it were an opener.
 */
const isScreen = (key: string | undefined): key is ScreenKey =>
  key !== undefined && Object.hasOwn(SCREENS, key);

/** A model's word for a screen may be none. */
function openTargetModal(key: string | undefined, party = '', month = ''): void {
  // An unknown word is dropped silently here, and the drawer doesn't move.
  if (!isScreen(key)) return;
  SCREENS[key](party, month);
  drawer.makeRoom();
}

/** Opens it, or says that the user may not see it. */
export function openScreenIfAllowed(key: ScreenKey, party = '', month = ''): void {
  if (FINANCE_SCREENS.has(key) && !canAccessFinanceForAi()) {
    say('idle', '🔒 대표/관리자 권한이 필요한 매출·장부 메뉴입니다.');
    return;
  }
  openTargetModal(key, party, month);
}

/**
 * The second choice for the announcement: a reply that came with the order goes first, and a
 * screen without a sentence here is named by its label in the menu.
 */
const OPENED: Partial<Record<ScreenKey, string>> = {
  hometax: '🏛️ 홈택스 전자세금계산서 일괄등록 엑셀(59컬럼) 창을 열어드립니다.',
  email_history: '📊 거래명세표 메일 발송 내역 화면을 열어드립니다.',
  batch_email: '📧 거래명세표 네이버 메일 일괄 발송 창을 열어드립니다.',
  new_event: '➕ 새 일정 등록 창을 바로 열어드립니다.',
  ocr: '📸 명세표·영수증·지로 AI OCR 스캔 화면을 열어드립니다.',
  quote: '🧾 견적서·거래명세서 통합 관리 센터를 열어드립니다.',
  giro: '🏛️ 지로·공과금 통합 관리 창을 열어드립니다.',
  users:
    '👥 직원별 수신 이메일 추가 및 매출·견적 열람권한 설정은 [직원 · 열람권한] 메뉴에서 하실 수 있습니다. 바로 열어드립니다!',
  sales: '📒 매출 · 미수 거래처 원장을 열어드립니다.',
  purchase: '📦 매입 · 미지급 거래처 원장을 열어드립니다.',
  photo_report: '📸 시공 사진대지 보고서 작성 창을 열어드립니다.',
  backups: '🛡️ 백업과 변경 이력 화면을 열어드립니다.',
  settings: '⚙️ 설정 화면을 열어드립니다.',
  new_client: '🏢 새 거래처를 적는 창을 열어드립니다. 확인하고 저장해 주세요.',
  invite: '📱 직원 초대와 휴대폰 연결 창을 열어드립니다.',
  ai_key: '🔑 AI 키를 넣는 곳을 열어드립니다.',
  chat: '💬 채팅창을 열어드립니다.',
  route: '🚗 오늘 현장 동선을 열어드립니다.',
  manual: '📖 설명서를 열어드립니다.',
};

export async function openScreen({ params, reply }: IntentOf<'open_modal'>): Promise<undefined> {
  const { modalKey, vendorName, month, job } = params;
  // Narrows the model's word to a real key before it is used for a lookup; an unknown one gets a
  // question back.
  if (!isScreen(modalKey)) {
    say('think', '🔍 어느 화면인지 모르겠어요. 화면 이름을 조금 더 정확히 말씀해 주세요!');
    return;
  }
  // Asked before anything is announced or opened, so a user who stays with the form he is filling
  // in sees no message about a new one.
  if (modalKey === 'new_event' && !(await mayLeaveForm())) return;
  // The same test as in `openScreenIfAllowed`, made early so that the announcement is left out.
  // Otherwise the user would read that the screen opens and, right after it, that he may not see
  // it.
  const isForbidden = FINANCE_SCREENS.has(modalKey) && !canAccessFinanceForAi();
  if (!isForbidden)
    say('guide', reply || OPENED[modalKey] || `${MENU_ENTRIES.get(modalKey)?.label} 화면을 열어드립니다.`);
  // Called even when the screen is forbidden, because the refusal is spoken there.
  openScreenIfAllowed(modalKey, vendorName, month);
  if (!job) return;
  // `when` keeps all that remains of the job, the times included; title and recurrence go into the
  // draft directly.
  const { title, recurrence, ...when } = job;
  const { startTime, endTime } = when;
  // Comes after the opening, so the job is written into the form that was just opened. A start
  // time switches off all-day and, when no end was named, gets its end from `endOf`; without a
  // start time the fields in `when` go through `taken` as they are. Recurrence is set only when
  // there is one.
  eventDraft.set({
    ...{ title, ...(recurrence && { recurrence }) },
    ...taken({ ...when, ...(startTime && { allDay: false, endTime: endTime ?? endOf(startTime) }) }),
  });
}

const ONLY_ADMINS = '👑 백업은 관리자(Admin)만 할 수 있습니다.';

export async function backUp(): Promise<undefined> {
  // The right is tested before `backUpNow` is called, so a user without it starts no backup. The
  // last branch is reached only when a backup was tried and gave no success.
  if (!canManageUsers()) say('idle', ONLY_ADMINS);
  else if (await backUpNow())
    say('guide', '💾 지금까지의 자료를 백업했습니다. [🛡️ 백업 · 변경이력]에서 그때로 되돌릴 수 있습니다.');
  else say('idle', '⚠️ 백업하지 못했습니다. 화면에 나온 안내를 확인해 주세요.');
}

/** How something is done, by the screen on which it is done. */
const TIPS: Partial<Record<ScreenKey, RichText>> = {
  users: [
    '🔒 ',
    bold('직원에게 매출·견적 금액 숨기기:'),
    '\n1) 왼쪽 ',
    bold('[👥 직원 · 열람권한]'),
    ' 클릭\n2) 해당 직원 [수정] → 권한을 ',
    bold('일반직원/시공팀'),
    '으로 두고 ',
    bold('💰 매출·견적 열람 권한 체크 해제'),
    ' → 저장하면 금액과 장부가 완전히 숨겨집니다!',
  ],
  batch_email: [
    '📮 ',
    bold('네이버 메일 무료 발송 설정:'),
    '\n1) 네이버 메일 → 좌측 하단 [환경설정] → [POP3/IMAP] → ',
    bold('IMAP/SMTP 사용함'),
    ' 저장\n2) 2단계 인증 사용 시 네이버 보안설정에서 ',
    bold('애플리케이션 비밀번호'),
    ' 발급\n3) 아래 버튼으로 발송 창 상단 [⚙️ 계정 설정]에 입력하면 완료!',
  ],
};

export function showTip({ params }: IntentOf<'open_modal_tip'>): void {
  const { modalKey, btnLabel = '바로 열기' } = params;
  // Only a few screens have a tip. For the rest the function ends without a word, so a caller
  // can't count on a message.
  const tip = modalKey && TIPS[modalKey];
  if (!tip) return;
  // The button uses the general 'openScreen' action with the same key, so the tip itself opens
  // nothing.
  say('idle', [paragraph(tip), buttons(button(btnLabel, 'openScreen', { screen: modalKey }))]);
}
