/** What the assistant remembers, and answers that need no action. */
import { showToast } from '../../core/toast';
import { changeMessage, closeButtons, rememberContext, say } from '../conversation';
import type { ParsedIntent } from '../intent';
import { aiSecretaryMemory, type SavedMemory } from '../memory/memory';
import { bold, buttons, card, paragraph, readMarkdown, toned } from '../parts';
import type { Block, Message } from '../types';

const dayOf = (moment: string) => `(${moment.slice(0, 10)})`;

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
      buttons({ label: '➕ 기억 직접 추가하기', action: 'openMemoryPanel', args: {} }),
    ]);
    return '영구 기억 없음';
  }
  say('memo', [
    paragraph(['🧠 ', bold(`AI 비서 영구 학습 기억 (${items.length}건 · ☁️ 클라우드 동기화)`)]),
    {
      kind: 'card',
      isList: true,
      rows: items.map(({ id, category, fact, updatedAt }) => ({
        chip: category,
        text: [bold(fact), ' ', toned('muted', dayOf(updatedAt))],
        buttons: [{ label: '🗑️ 삭제', look: 'ghost', action: 'forgetMemory', args: { id } }],
      })),
    },
    buttons({ label: '✏️ 기억 관리창 열기', action: 'openMemoryPanel', args: {} }),
  ]);
  return `영구 기억 ${items.length}건 표시`;
}

/** The row stays, dimmed: the user sees what went. */
export function forgetMemory({ id }: { id: string }, message: Message): void {
  const removed = aiSecretaryMemory.remove(id);
  if (!removed) return;
  const isGone = (args: object) => 'id' in args && args.id === id;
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

export function deleteMemory({ params, reply }: ParsedIntent): string {
  const { memoryId = '', keyword, title } = params;
  const removed =
    aiSecretaryMemory.remove(memoryId) ?? aiSecretaryMemory.removeByKeyword(keyword || title || '');
  if (!removed) {
    say('think', reply || '일치하는 영구 기억을 찾지 못했어요. [🧠 기억] 버튼에서 목록을 확인해 주세요!');
    return '삭제할 영구 기억 없음';
  }
  say('wink', [
    paragraph(reply || '🗑️ 요청하신 영구 기억을 삭제했습니다.'),
    card({ text: ['삭제된 기억: ', bold(`[${removed.category}] ${removed.fact}`)], isDimmed: true }),
  ]);
  showToast('🗑️ AI 비서 영구 기억 삭제 완료', 'info');
  return `영구 기억 삭제: ${removed.fact}`;
}

/** The fact that comes with any answer, or is the whole of it. */
export function saveFactOf({ action, params }: ParsedIntent): SavedMemory | null {
  const { saveMemory, fact, title, category, replaceId, memoryId } = params;
  if (saveMemory) return aiSecretaryMemory.addOrUpdate(saveMemory);
  const said = action === 'save_memory' && (fact || title);
  return said
    ? aiSecretaryMemory.addOrUpdate({ fact: said, category, replaceId: replaceId || memoryId })
    : null;
}

/** Says what was remembered, and how to take it back. */
export function savedMemoryBlocks(saved: SavedMemory | null): Block[] {
  if (!saved) return [];
  const { id, category, fact, before } = saved;
  return [
    {
      ...card({ chip: category, text: [bold(`"${fact}"`)] }),
      title: ['🧠 ', bold(before ? '영구 기억 수정 완료' : '영구 기억 자동 저장됨')],
    },
    buttons(
      {
        label: '↩️ 저장 취소',
        look: 'ghost',
        action: 'undoMemory',
        args: { id, ...(before && { before }) },
      },
      { label: '🧠 전체 기억 보기', look: 'ghost', action: 'showMemories', args: {} },
    ),
  ];
}

export function undoMemory(saved: Pick<SavedMemory, 'id' | 'before'>, message: Message): void {
  if (!aiSecretaryMemory.undoSave(saved)) return;
  closeButtons(message.id, '↩️ 방금 저장된 영구 기억을 취소했습니다.');
  showToast('↩️ 영구 기억 저장을 취소했습니다.', 'info');
}

export function confirmSavedFact({ reply }: ParsedIntent, saved: SavedMemory | null): string {
  say('wink', [
    paragraph(reply || '네, 알겠습니다! 말씀해 주신 내용을 영구 기억에 저장해 두었습니다.'),
    ...savedMemoryBlocks(saved),
  ]);
  return reply || (saved ? `영구 기억 저장: ${saved.fact}` : '');
}

/** An answer without an action, with the text to copy when one was written. */
export function answer({ params, reply }: ParsedIntent, saved: SavedMemory | null): string {
  const { vendorName, date } = params;
  // A messenger shows the marks as they are.
  const text = params.copyText?.replaceAll('**', '');
  rememberContext({ ...(vendorName && { lastVendor: vendorName }), ...(date && { lastDate: date }) });
  const copyBlocks: Block[] = text
    ? [
        { kind: 'copy', text },
        buttons({
          label: '📋 문구 바로 복사',
          look: 'confirm',
          action: 'copyText',
          args: {
            text,
            toast: '📋 작성된 문구가 복사되었습니다! 카톡이나 문자에 Ctrl+V로 붙여넣으세요.',
          },
        }),
      ]
    : [];
  say('wink', [
    paragraph(readMarkdown(reply) || (text ? '작성해 드린 문구입니다!' : '무엇을 도와드릴까요?')),
    ...copyBlocks,
    ...savedMemoryBlocks(saved),
  ]);
  return reply;
}
