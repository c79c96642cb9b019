/** Who somebody is, what the post-its say, and the centre from which papers go to the messenger. */
import { findDirectoryEntry } from '../../books/party/directory';
import { state } from '../../core/state';
import { formatWon } from '../../core/values/money';
import { openPsmAutoScheduleModal } from '../../taxmail/schedule/manager/form';
import { conversation, rememberContext, say } from '../conversation';
import type { IntentOf } from '../intent';
import { getTopUnpaidVendors } from '../money/figures';
import { getKnownVendorList } from '../money/parties';
import { canAccessFinanceForAi } from '../money/rights';
import { bold, button, buttons, card, list, paragraph } from '../parts';
import { drawer } from '../screen/panel';
import type { Block, MessageButton } from '../types';

/**
 * Upper limit for the choices in the party field. openShareCentre uses the same number to keep
 * room for the party that was asked for.
 */
const MOST_PARTIES = 120;

function partyBlocks(parties: readonly string[], unpaid: ReadonlyMap<string, number>): Block[] {
  const options = parties.slice(0, MOST_PARTIES).map((name) => {
    // Missing from the map and a debt of 0 are treated alike: the plain name is shown without the
    // red mark.
    const open = unpaid.get(name);
    return { value: name, label: open ? `🔴 ${name} (미수 ${formatWon(open)})` : name };
  });
  const docType = 'combined_ledger_statement';
  // These buttons name no party in their arguments. The choice stands in the message's field
  // called party, which openShareCentre fills through values.
  const share: MessageButton[] = [
    button('📄 명세표 카톡 PDF', 'shareDocument', { docType, as: 'pdf' }, 'kakao'),
    button('🖼️ 명세표 이미지복사', 'shareDocument', { docType, as: 'image' }, 'confirm'),
    button('💬 미수 정중안내', 'remindUnpaid', {}, 'kakao'),
    button('💳 대금청구서 PDF', 'shareDocument', { docType: 'payment_request', as: 'pdf' }, 'ghost'),
  ];
  // With nobody to choose, the field still gets one entry, whose value is empty.
  // shareVendorDocKakao answers an empty party with a toast and sends nothing.
  return [
    {
      kind: 'fields',
      title: '🏢 거래처별 1초 카톡 전송',
      fields: [
        {
          name: 'party',
          type: 'select',
          label: '거래처',
          options: options.length ? options : [{ value: '', label: '등록된 매출 거래처 없음' }],
        },
      ],
    },
    buttons(...share),
  ];
}

export function openShareCentre({ params }: Pick<IntentOf<'kakao_center'>, 'params'>): void {
  const hasFinance = canAccessFinanceForAi();
  const unpaid = new Map(
    hasFinance ? getTopUnpaidVendors(50).map(({ name, unpaid }) => [name, unpaid] as const) : [],
  );
  // Debtors come first, in the order of the figures, then the other known parties. The set keeps a
  // name at its first place: debtors A and B with known B and C give A, B, C. Without finance
  // rights the list is empty.
  const parties = hasFinance ? [...new Set([...unpaid.keys(), ...getKnownVendorList()])] : [];
  const { vendorName = '' } = params;
  // A name that isn't in the list is not offered; the first one takes its place, which is a debtor
  // if there is one. With an empty list the party is ''.
  const party = parties.includes(vendorName) ? vendorName : (parties[0] ?? '');
  // The one that was asked for must be among those offered.
  const offered = party ? [...new Set([...parties.slice(0, MOST_PARTIES - 1), party])] : parties;
  // The calendar buttons are shown to everybody, the party part just to those with finance rights.
  // The values preselect the party in the field.
  say(
    'guide',
    [
      paragraph([bold('💬 카톡 1초 전송 센터')]),
      ...(hasFinance ? partyBlocks(offered, unpaid) : []),
      paragraph([bold('📅 달력 · 현장 일정 빠른 카톡 공유')]),
      buttons(
        button('📅 이번달 달력 PDF', 'shareCalendar', {}),
        button('🚗 오늘 동선·일정 복사', 'copySchedule', { mode: 'today' }),
        button('🗓️ 이번주 일정 복사', 'copySchedule', { mode: 'week' }),
      ),
    ],
    { values: { party } },
  );
}

export function openScheduledMail({ params }: IntentOf<'open_schedule'>): void {
  const { vendorName: party } = params;
  say('cal', [
    paragraph(
      party
        ? `🗓️ [${party}] 거래명세서 예약·자동발송 설정 창을 열어드립니다.`
        : '🗓️ 거래처별 거래명세서 지정일 예약·자동발송 센터를 열어드립니다.',
    ),
    buttons(button('🗓️ 예약·자동발송 창 열기', 'openScheduledMail', { party: party ?? '' })),
  ]);
  // The window opens at once. The button in the message above lets the user open it again later.
  openMailRules(party);
}

export function openMailRules(party = ''): void {
  // A party without an entry or without an address is still prefilled, with an empty email.
  const email = findDirectoryEntry(party)?.email ?? '';
  openPsmAutoScheduleModal(party ? { prefillVendors: [{ name: party, email }] } : {});
  drawer.makeRoom();
}

export function showContact({ params }: IntentOf<'query_contact'>): string | undefined {
  // An empty name falls back on the party last spoken of, just as a missing one does; ?? would let
  // the empty text through.
  const party = params.vendorName || conversation.get().lastContext.lastVendor;
  if (!party) {
    say('guide', '어느 거래처의 연락처를 찾아드릴까요? 거래처명을 말씀해 주세요!');
    return undefined;
  }
  // Remembered before the lookup, so even a party without a profile becomes the one that later
  // orders refer to.
  rememberContext({ lastVendor: party });
  // Details the user has just told are shown for confirmation and not saved here. The button
  // carries them to the client form, and the lookup below is skipped.
  if (params.told) {
    // Boolean turns an empty text into false. Without it the empty text itself would be handed to
    // card.
    const { manager, phone, location } = params.told;
    say('guide', [
      paragraph(['✏️ ', bold(party), ' 거래처 정보에 넣을까요? 아직 저장하지 않았습니다.']),
      card(
        Boolean(manager) && `• 담당자: ${manager}`,
        Boolean(phone) && `• 전화번호: ${phone}`,
        Boolean(location) && `• 주소: ${location}`,
      ),
      buttons(
        button('✏️ 거래처 정보 열어 저장하기', 'editClient', { party, details: params.told }, 'confirm'),
      ),
    ]);
    return `${party} 거래처 정보 저장 대기`;
  }
  const entry = findDirectoryEntry(party);
  if (!entry) {
    say('think', ['🔍 ', bold(party), ' 거래처 프로필이 아직 등록되어 있지 않습니다.']);
    return undefined;
  }
  const { manager, phone, location, bizNumber, email } = entry;
  const facts: [label: string, value: string][] = [
    ['담당', manager],
    ['전화', phone],
    ['이메일', email],
    ['주소', location],
    ['사업자번호', bizNumber],
  ];
  // The text for copying leaves out empty facts, while the card below shows a missing phone or
  // email as "미등록". A party with just a phone gives two lines: its name in brackets and the
  // number.
  const text = [`[${party}]`, ...facts.flatMap(([label, value]) => (value ? [`${label}: ${value}`] : []))];
  say('guide', [
    paragraph(['📞 ', bold(`${party} 연락처 · 프로필`)]),
    card(
      Boolean(manager) && `• 담당자: ${manager}`,
      ['• 전화번호: ', bold(phone || '미등록')],
      `• 이메일: ${email || '미등록'}`,
      Boolean(location) && `• 주소: ${location}`,
      Boolean(bizNumber) && `• 사업자번호: ${bizNumber}`,
    ),
    { kind: 'contacts', phone, place: location },
    buttons(
      button(
        '📋 연락처 복사',
        'copyText',
        { text: text.join('\n'), toast: '📋 거래처 연락처가 복사되었습니다!' },
        'confirm',
      ),
      button('💬 카톡 전송', 'openShareCentre', { party }, 'kakao'),
      canAccessFinanceForAi() && button('📒 원장', 'openScreen', { screen: 'sales', party }, 'ghost'),
    ),
  ]);
  // The summary for the caller names the phone too, or says that there is none.
  return `${party} 연락처 안내 완료 (${phone || '전화없음'})`;
}

/** The post-its of the firm that are still to do. */
export const openMemos = () =>
  state.memos.filter((memo) => memo.scope === 'work' && !memo.is_deleted && !memo.is_done);

export function showMemos(): string {
  const memos = openMemos();
  if (memos.length) {
    // The heading counts every open note, but 15 at most are listed. Each is cut to 120
    // characters, and a note without content shows its title.
    say('memo', [
      paragraph(['📌 ', bold(`진행 중인 포스트잇 메모 (${memos.length}건)`)]),
      list(
        memos.slice(0, 15).map(({ is_pinned, content, title, owner_name }) => ({
          text: [
            is_pinned ? '📌 ' : '• ',
            bold((content || title || '').slice(0, 120)),
            ` (${owner_name ?? ''})`,
          ],
        })),
      ),
    ]);
  } else {
    say(
      'memo',
      '📌 현재 남아 있는 공용 포스트잇 메모가 없습니다! "포스트잇에 OO 적어줘"라고 말씀하시면 바로 등록해 드려요.',
    );
  }
  // Returned in both cases, so with no open notes it reports 0.
  return `📌 현재 등록된 공용 포스트잇 메모 목록입니다. 포스트잇 메모 ${memos.length}건 표시`;
}
