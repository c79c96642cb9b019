/** What the chat's picker offers. A sticker travels as its code, so codes are never changed. */

export interface StickerItem {
  /**
   * Codes must differ across all sticker packs, not just within one: the lookup below is a single
   * Map, where a repeated code would leave only the later sticker. The prefixes `w_`, `f_` and
   * `d_` keep the packs apart.
   */
  code: string;
  icon: string;
  text: string;
  accent: string;
  bg: string;
}

/**
 * `kind` decides which list exists, so test it before reading `items` or `emojis`. TypeScript then
 * narrows to the right half.
 */
export type StickerPack =
  | { label: string; kind: 'sticker'; items: readonly StickerItem[] }
  | { label: string; kind: 'emoji'; emojis: readonly string[] };

/**
 * The order of the fields is fixed and all five are strings, so a swapped `accent` and `bg` would
 * still compile.
 */
type Sticker = [code: string, icon: string, text: string, accent: string, bg: string];

/**
 * Names the columns of each row: the first row of `work` becomes an item with code `w_yes`, accent
 * `#2563eb` and bg `#eff6ff`.
 */
const stickers = (list: readonly Sticker[]) =>
  list.map(([code, icon, text, accent, bg]): StickerItem => ({ code, icon, text, accent, bg }));

/**
 * `satisfies` checks each pack against `StickerPack` while the literal keys survive for `PackKey`.
 * The emoji lists are split at runs of whitespace, so a line break with its indentation counts as
 * one separator. Whitespace just inside the backticks would add an empty emoji.
 */
export const OFFICE_CHAT_STICKER_PACKS = {
  work: {
    label: '👍 업무대답',
    kind: 'sticker',
    items: stickers([
      ['w_yes', '🙆‍♂️', '넵! 알겠습니다', '#2563eb', '#eff6ff'],
      ['w_check', '👀', '확인했습니다!', '#0284c7', '#f0f9ff'],
      ['w_now', '⚡', '바로 처리할게요', '#d97706', '#fffbeb'],
      ['w_done', '✅', '처리 완료!', '#059669', '#ecfdf5'],
      ['w_wait', '⏳', '잠시만 기다려주세요', '#7c3aed', '#f5f3ff'],
      ['w_pls', '🙏', '부탁드립니다!', '#4f46e5', '#eef2ff'],
      ['w_thx', '🙇‍♂️', '감사합니다!', '#0d9488', '#f0fdfa'],
      ['w_best', '👍', '최고예요! 굿!', '#2563eb', '#eff6ff'],
      ['w_review', '📋', '내용 검토중입니다', '#475569', '#f8fafc'],
      ['w_edit', '✍️', '수정 완료했습니다', '#059669', '#ecfdf5'],
      ['w_sent', '📩', '전송·발송 완료!', '#0284c7', '#f0f9ff'],
      ['w_memo', '📌', '메모해 두겠습니다', '#ca8a04', '#fefce8'],
      ['w_ok', '🆗', '오케이! 진행해요', '#16a34a', '#f0fdf4'],
      ['w_idea', '💡', '좋은 아이디어네요!', '#d97706', '#fffbeb'],
      ['w_clap', '👏', '짝짝짝 고생하셨어요', '#db2777', '#fdf2f8'],
      ['w_sorry', '😅', '죄송합니다 확인할게요', '#ea580c', '#fff7ed'],
      ['w_q', '❓', '확인 부탁드려요!', '#dc2626', '#fef2f2'],
      ['w_deal', '🤝', '협의 완료!', '#0f766e', '#f0fdfa'],
    ]),
  },
  field: {
    label: '🚗 현장·연락',
    kind: 'sticker',
    items: stickers([
      ['f_move', '🚗', '현장 이동중입니다', '#2563eb', '#eff6ff'],
      ['f_arr', '📍', '현장 도착했습니다!', '#059669', '#ecfdf5'],
      ['f_work', '🔧', '현장 작업·시공중', '#d97706', '#fffbeb'],
      ['f_meas', '📐', '실측·촬영 완료!', '#0284c7', '#f0f9ff'],
      ['f_back', '🏢', '사무실 복귀중입니다', '#4f46e5', '#eef2ff'],
      ['f_busy', '📞', '통화중이에요 잠시만요', '#7c3aed', '#f5f3ff'],
      ['f_callme', '📲', '전화 한번 부탁드려요', '#0d9488', '#f0fdfa'],
      ['f_ship', '🚚', '납품·출고 완료!', '#16a34a', '#f0fdf4'],
      ['f_pick', '📦', '자재·물건 픽업중', '#ca8a04', '#fefce8'],
      ['f_quote', '🧾', '견적·명세서 확인요망', '#0284c7', '#f0f9ff'],
      ['f_pay', '💰', '입금·결제 확인요망', '#b45309', '#fffbeb'],
      ['f_paid', '🏦', '송금·입금 완료!', '#059669', '#ecfdf5'],
      ['f_rain', '🌧️', '우천·기상 대기중', '#475569', '#f1f5f9'],
      ['f_urg', '🚨', '긴급! 빠른 확인요망', '#dc2626', '#fef2f2'],
    ]),
  },
  daily: {
    label: '☕ 인사·응원',
    kind: 'sticker',
    items: stickers([
      ['d_morn', '☀️', '좋은 아침입니다!', '#d97706', '#fffbeb'],
      ['d_fight', '💪', '오늘도 화이팅!', '#2563eb', '#eff6ff'],
      ['d_meal', '🍚', '식사 맛있게 하세요!', '#ea580c', '#fff7ed'],
      ['d_coffee', '☕', '커피 한잔 하시죠~', '#78350f', '#fefce8'],
      ['d_rest', '🍵', '잠깐 쉬엄쉬엄 해요', '#059669', '#ecfdf5'],
      ['d_bye', '🏠', '먼저 퇴근하겠습니다!', '#4f46e5', '#eef2ff'],
      ['d_night', '🌙', '오늘도 고생 많으셨어요', '#4338ca', '#eef2ff'],
      ['d_win', '🎉', '계약·수주 대성공!', '#db2777', '#fdf2f8'],
      ['d_cong', '🎂', '진심으로 축하합니다!', '#e11d48', '#fff1f2'],
      ['d_run', '🏃', '지금 바로 갑니다!', '#0284c7', '#f0f9ff'],
      ['d_lol', '😂', 'ㅋㅋㅋ 너무 웃겨요', '#ca8a04', '#fefce8'],
      ['d_touch', '🥹', '감동입니다 최고!', '#be185d', '#fdf2f8'],
      ['d_wknd', '🥳', '즐거운 주말 보내세요', '#7c3aed', '#f5f3ff'],
      ['d_love', '❤️', '늘 감사합니다!', '#e11d48', '#fff1f2'],
    ]),
  },
  face: {
    label: '😊 표정',
    kind: 'emoji',
    emojis: `😀 😄 😁 😆 😅 😂 🤣 😊 😇 🙂 😉 😍 🥰 😘 😋 😜 🤪 🤔 🫡 🤗
      🤭 🤫 😐 😑 🙄 😬 😮‍💨 😴 😱 😭 😢 😤 😡 🤯 😳 🥺 🥹 😎 🤓 🥳`.split(/\s+/),
  },
  hand: {
    label: '🙌 리액션',
    kind: 'emoji',
    emojis: `👍 👎 👌 ✌️ 🤞 🫶 🙌 👏 👋 🤝 🙏 💪 🫡 🙆‍♂️ 🙅‍♂️ 🙋‍♂️ 🙇‍♂️ 🤦‍♂️ 🤷‍♂️ ❤️
      🧡 💛 💚 💙 💜 💯 💢 💥 💫 💦 🔥 ✨ 🎉 🎊 🏆 🥇 🎯 🍀 🌟 ⚡`.split(/\s+/),
  },
  office: {
    label: '📌 업무기호',
    kind: 'emoji',
    emojis: `📌 📍 📅 ⏰ ⏳ ✅ ☑️ ❌ ⭕ ❗ ❓ 🚨 📢 🔔 💬 📞 📲 📩 📋 📝
      📁 📊 🧾 💰 💳 🏦 📷 🔍 💡 🔧 🔨 📐 📏 🚚 🚗 🏢 ☕ 🍚 🍻 🎁`.split(/\s+/),
  },
} as const satisfies Record<string, StickerPack>;

/**
 * Follows the object's keys, from `work` to `office`, so a new pack extends this type by itself.
 */
export type PackKey = keyof typeof OFFICE_CHAT_STICKER_PACKS;

/**
 * Widened to the union so that one `kind` check can handle packs whose literal types all differ.
 */
const packs: readonly StickerPack[] = Object.values(OFFICE_CHAT_STICKER_PACKS);
/**
 * Built once, when the module loads. Emoji packs contribute an empty list, so only stickers can be
 * found: `f_move` gives its item, while an emoji or an unknown code gives undefined.
 */
export const _STICKER_LOOKUP: ReadonlyMap<string, StickerItem> = new Map(
  packs.flatMap((pack) => (pack.kind === 'sticker' ? pack.items.map((item) => [item.code, item]) : [])),
);
