/** Frequent commands at a touch. */
import './chips.css';
import { useState } from 'preact/hooks';
import { userChanged } from '../../core/app-events';
import { cx, Icon, quietEmoji, runAction, SmallButton, useEmitter } from '../../ui';
import { say } from '../conversation';
import { canAccessFinanceForAi } from '../money/rights';
import { bold, card, paragraph } from '../parts';
import { handleUserCommand } from '../pipeline';
import { focusComposer, proposedOrder } from './composer';

/**
 * Offers ready-made commands as buttons, which hand their text to `handleUserCommand` just as the
 * composer does. The finance right decides which of them appear, and the first is set apart so
 * that the quote button can stand second. That button runs no command: it explains itself in the
 * conversation and puts an example into the empty input.
 */
interface Chip {
  text: string;
  command: string;
  look?: 'featured' | 'ais-chip-mail' | 'ais-chip-kakao';
  /** Refused without the finance right, so it isn't offered. */
  isFinance?: true;
}

/**
 * The order here is the order on screen. Commands must differ, since they also serve as keys, and
 * at least one chip must need no finance right, because `Chips` counts on a first one.
 */
const CHIPS: readonly Chip[] = [
  { text: '☀️ 오늘 브리핑', command: '오늘 사장님 브리핑 해줘', look: 'featured' },
  { text: '🧠 영구 기억', command: '기억 목록 보여줘' },
  {
    text: '📧 메일 일괄발송',
    command: '거래명세표 메일 일괄발송 열어줘',
    look: 'ais-chip-mail',
    isFinance: true,
  },
  { text: '💬 카톡 전송', command: '카톡 전송 센터 열어줘', look: 'ais-chip-kakao' },
  { text: '🗓️ 예약발송', command: '거래명세서 예약발송 관리 열어줘', isFinance: true },
  { text: '📊 발송내역', command: '발송 내역 보여줘', isFinance: true },
  { text: '🚨 미수 TOP5', command: '미수금 제일 많은 거래처 5곳 알려줘', isFinance: true },
  { text: '💰 이번달 매출', command: '이번 달 매출이랑 매입 합계 알려줘', isFinance: true },
  { text: '🏛️ 홈택스', command: '홈택스 엑셀 열어줘', isFinance: true },
  { text: '🧾 견적서', command: '견적서 관리 열어줘', isFinance: true },
  { text: '📅 오늘 일정', command: '오늘 일정 정리해줘' },
  { text: '➕ 일정 등록', command: '새 일정 등록 창 열어줘' },
  { text: '📸 명세표 OCR', command: '명세표 스캔 열어줘', isFinance: true },
  { text: '📒 매출원장', command: '매출원장 열어줘', isFinance: true },
];

/** Says how a quote is ordered, and lets the user write. */
function guideToQuote(): void {
  say('guide', [
    paragraph(['✍️ ', bold('기존 데이터 기준으로 견적서를 대신 써드립니다!')]),
    card(
      [
        '거래처명과 품목·규격을 편하게 말씀해 주시면, 과거 견적·거래이력·학습단가·영구기억을 바탕으로 품목표와 단가를 자동 산출해 ',
        bold('견적 스튜디오 채우기 · 보관함 저장 · A4 PDF · 카톡 복사'),
        '까지 원클릭으로 만들어 드립니다.',
      ],
      ['예: ', bold('"OO카페 LED 채널간판 4m + 돌출간판 + 스카이차 시공 견적서 써줘"')],
      ['예: ', bold('"기존 단가 기준으로 OO업체 아크릴 현판 견적서 만들어줘"')],
    ),
  ]);
  // Only the placeholder changes. Text that the user has already typed stays, and hides the
  // example until it is deleted.
  proposedOrder.set('예: OO카페 전면 LED 채널간판 4m + 돌출간판 + 스카이차 시공 견적서 써줘');
  focusComposer();
}

const QuoteChip = () => (
  <button
    id="ais-chip-draft-quote"
    class="ais-chip featured"
    data-draft-prompt="1"
    data-ais-mirror-id="m_quote"
    onClick={guideToQuote}
  >
    <Icon emoji="✍️" /> AI 견적서 작성
  </button>
);

/**
 * The command is also written into `data-cmd`, because the pop-out works from markup without these
 * handlers and reads the order from there.
 */
const CommandChip = ({ chip: { text, command, look } }: { chip: Chip }) => (
  <button
    class={cx('ais-chip', look)}
    data-cmd={command}
    onClick={() => runAction(() => handleUserCommand(command))}
  >
    {quietEmoji(text)}
  </button>
);

export function Chips() {
  const [isUnfolded, setUnfolded] = useState(false);
  // The finance right is asked for by a plain call during drawing, so a change of user has to
  // trigger a new draw.
  useEmitter(userChanged);
  const hasFinance = canAccessFinanceForAi();
  // With the right, all 14 chips and the quote button show. Without it, 5 chips remain.
  const [first, ...rest] = CHIPS.filter(({ isFinance }) => hasFinance || !isFinance);
  return (
    <div class={cx('ais-chip-bar', isUnfolded && 'unfolded')}>
      <div class="ais-chips">
        <CommandChip chip={first!} />
        {hasFinance && <QuoteChip />}
        {rest.map((chip) => (
          <CommandChip key={chip.command} chip={chip} />
        ))}
      </div>
      <SmallButton
        icon={isUnfolded ? '▴' : '▾'}
        title={isUnfolded ? '빠른 명령 접기' : '빠른 명령 모두 보기'}
        aria-expanded={isUnfolded}
        onClick={() => setUnfolded(!isUnfolded)}
      />
    </div>
  );
}
