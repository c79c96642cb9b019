/** What the assistant remembers, and answers that need no action. */
import { showToast } from '../../core/toast';
import { formatDateYMD } from '../../core/values/dates';
import { changeMessage, closeButton, rememberContext, say } from '../conversation';
import type { IntentOf, MemoryToSave } from '../intent';
import {
  aiSecretaryMemory,
  mayChangeFact,
  NO_PRICE_RIGHT,
  readersOf,
  type SavedMemory,
} from '../memory/memory';
import { bold, button, buttons, card, list, paragraph, readMarkdown, toned } from '../parts';
import type { Block, Message } from '../types';

/**
 * Turns each order about the assistant's lasting memories into a change of `aiSecretaryMemory` and
 * a chat message that tells of it. Typed orders list, delete or save, while the cards they leave
 * behind carry buttons with a memory's id or the unsaved fact, so a later press can act on the
 * same message. Saving always goes through `save`; an empty result from it is shown as
 * `NO_PRICE_RIGHT`. `savedBlocks` draws what was saved and its undo button, for facts saved at
 * once and for offers accepted later. `answer` saves nothing itself: its memory blocks are handed
 * in ready-made.
 */
export function showMemories(): string {
  const items = aiSecretaryMemory.getAll();
  if (!items.length) {
    say('memo', [
      paragraph(['🧠 ', bold('아직 저장된 영구 기억이 없습니다.')]),
      card(
        [
          '대화 중 AI 답변이 틀렸을 때 아래처럼 바로잡아 주시면 ',
          bold('자동으로 영구 저장'),
          '되어 다음 날 다시 켜도 기억합니다!',
        ],
        '• "아니 그거 4만원 아니고 5만원이야, 앞으로 그렇게 기억해"',
        '• "기억해: OO거래처은 부가세 별도로 견적 안내"',
      ),
      buttons(button('➕ 기억 직접 추가하기', 'openMemoryPanel', {})),
    ]);
    return '영구 기억 없음';
  }
  say('memo', [
    paragraph(['🧠 ', bold(`AI 비서 영구 학습 기억 (${items.length}건 · ☁️ 클라우드 동기화)`)]),
    list(
      items.map((item) => ({
        chip: item.category,
        text: [
          bold(item.fact),
          ' ',
          toned('muted', `(${item.author} · ${formatDateYMD(item.updatedAt)} · ${readersOf(item)})`),
        ],
        ...(mayChangeFact(item) && { buttons: [button('🗑️ 삭제', 'forgetMemory', { id: item.id }, 'ghost')] }),
      })),
    ),
    buttons(button('✏️ 기억 관리창 열기', 'openMemoryPanel', {})),
  ]);
  return `영구 기억 ${items.length}건 표시`;
}

/** The row stays, dimmed: the user sees what went. */
export function forgetMemory({ id }: { id: string }, message: Message): void {
  // Without a removed row the function stops here, so the message keeps its delete button and no
  // toast claims a deletion.
  const removed = aiSecretaryMemory.remove(id);
  if (!removed) return;
  // A row of the card is known only by the id that its buttons carry. Once a row is dimmed its
  // buttons are gone, so later deletions in the same list pass over it and its mark stays.
  const isGone = (args: object) => 'id' in args && args.id === id;
  // Only card blocks are rebuilt, by copying; other blocks and the untouched rows are handed back
  // as the same objects.
  changeMessage(message.id, ({ blocks }) => ({
    blocks: blocks.map((block) =>
      block.kind === 'card'
        ? {
            ...block,
            rows: block.rows.map((row) =>
              row.buttons?.some(({ args }) => isGone(args))
                ? { ...row, buttons: [], aside: '삭제됨', isDimmed: true }
                : row,
            ),
          }
        : block,
    ),
  }));
  showToast(`🗑️ 영구 기억이 삭제되었습니다: ${removed.fact.slice(0, 28)}`, 'info');
}

export function deleteMemory({ params }: IntentOf<'delete_memory'>): string {
  const { memoryId = '', keyword = '' } = params;
  // The id goes first, and the keyword is tried only when `remove` gives back null or undefined,
  // so one order deletes through one of the two ways and never both.
  const removed = aiSecretaryMemory.remove(memoryId) ?? aiSecretaryMemory.removeByKeyword(keyword);
  if (!removed) {
    say(
      'think',
      '지울 수 있는 영구 기억 중에 일치하는 것을 찾지 못했어요. 다른 직원이 알려 준 것은 그 직원이나 대표/관리자가 지웁니다. [🧠 기억] 버튼에서 목록을 확인해 주세요!',
    );
    return '삭제할 영구 기억 없음';
  }
  say('wink', [
    paragraph('🗑️ 요청하신 영구 기억을 삭제했습니다.'),
    card({ text: ['삭제된 기억: ', bold(`[${removed.category}] ${removed.fact}`)], isDimmed: true }),
  ]);
  showToast('🗑️ AI 비서 영구 기억 삭제 완료', 'info');
  return `영구 기억 삭제: ${removed.fact}`;
}

/** Says what was remembered, who reads it, and how to take it back. */
function savedBlocks({ before, ...saved }: SavedMemory): Block[] {
  // `before` is split off because it is no part of the saved fact: its presence turns the title
  // into a correction and travels with the undo button. Without it the button carries the id
  // alone.
  const { id, category, fact } = saved;
  return [
    {
      ...card({ chip: category, text: [bold(`"${fact}"`)] }, readersOf(saved)),
      title: ['🧠 ', bold(before ? '영구 기억 수정 완료' : '영구 기억 저장됨')],
    },
    buttons(
      button('↩️ 저장 취소', 'undoMemory', { id, ...(before && { before }) }, 'ghost'),
      button('🧠 전체 기억 보기', 'showMemories', {}, 'ghost'),
    ),
  ];
}

/**
 * Names the three stored fields one by one, so that `isOffer`, which only steers the conversation,
 * stays out of the store.
 */
const save = ({ fact, category, replaceId }: MemoryToSave) =>
  aiSecretaryMemory.addOrUpdate({ fact, category, replaceId });

/** A fact that comes along with an answer. What the user didn't ask to keep waits for a press. */
export function memoryBlocks(memory: MemoryToSave): Block[] {
  // Building the blocks is not free of effects: without `isOffer` the fact is saved right here, so
  // calling this twice saves twice. With `isOffer` nothing is stored, and the button carries all
  // that `saveOffered` needs later.
  const { fact, category, replaceId, isOffer } = memory;
  if (!isOffer) {
    const saved = save(memory);
    return saved ? savedBlocks(saved) : [paragraph(NO_PRICE_RIGHT)];
  }
  return [
    {
      ...card({ ...(category && { chip: category }), text: [bold(`"${fact}"`)] }),
      title: ['🧠 ', bold('앞으로도 기억할까요?')],
    },
    buttons(button('🧠 기억하기', 'saveMemory', { fact, category, replaceId }, 'ghost')),
  ];
}

export function saveOffered(memory: MemoryToSave, message: Message): void {
  // The press does the saving that `memoryBlocks` put off. If it is refused, the button still
  // closes, with the refusal as its text and no undo beside it.
  const saved = save(memory);
  const text = saved ? `🧠 영구 기억에 저장했습니다. ${readersOf(saved)}.` : NO_PRICE_RIGHT;
  // Takes the buttons out of the blocks that a direct save would show, so both ways of saving
  // offer the same undo. The card itself is dropped, since the offer already shows the fact.
  const undo = saved && savedBlocks(saved).find((block) => block.kind === 'buttons')?.buttons;
  closeButton(message.id, 'saveMemory', text, undo || []);
}

export function undoMemory(saved: Pick<SavedMemory, 'id' | 'before'>, message: Message): void {
  // When the store undoes nothing, the button stays open and no success is reported.
  if (!aiSecretaryMemory.undoSave(saved)) return;
  closeButton(message.id, 'undoMemory', '↩️ 방금 저장된 영구 기억을 취소했습니다.');
  showToast('↩️ 영구 기억 저장을 취소했습니다.', 'info');
}

/** The user's own order to remember something, or a model's. */
export function saveFact({ params, memory }: IntentOf<'save_memory'>): string {
  // Fields of `memory` win over those of `params`, even when they are present but undefined; such
  // a field then becomes an empty string. A fact A in `params` with a fact B in `memory` saves B.
  const { fact = '', category = '', replaceId = '' } = { ...params, ...memory };
  if (!fact) {
    say('memo', '🧠 무엇을 기억할까요? "기억해: …"처럼 말씀해 주세요.');
    return '기억할 내용 없음';
  }
  // `isOffer` is read from `memory` alone, so a fact that comes only through `params` is saved at
  // once instead of waiting for a press.
  say('wink', memoryBlocks({ fact, category, replaceId, ...(memory?.isOffer && { isOffer: true }) }));
  return `영구 기억: ${fact}`;
}

/** An answer without an action, with the text to copy when one was written. */
export function answer({ params, reply }: IntentOf<'none'>, memory: readonly Block[]): string {
  const { vendorName, date } = params;
  // A messenger shows the marks as they are.
  const text = params.copyText?.replaceAll('**', '');
  // Passes on only what the sentence named, so an answer without a party or date hands over no
  // empty values for them.
  rememberContext({ ...(vendorName && { lastVendor: vendorName }), ...(date && { lastDate: date }) });
  const copyBlocks: Block[] = text
    ? [
        { kind: 'copy', text },
        buttons(
          button(
            '📋 문구 바로 복사',
            'copyText',
            {
              text,
              toast: '📋 작성된 문구가 복사되었습니다! 카톡이나 문자에 Ctrl+V로 붙여넣으세요.',
            },
            'confirm',
          ),
        ),
      ]
    : [];
  say('wink', [
    paragraph(readMarkdown(reply) || (text ? '작성해 드린 문구입니다!' : '무엇을 도와드릴까요?')),
    ...copyBlocks,
    ...memory,
  ]);
  return reply;
}
