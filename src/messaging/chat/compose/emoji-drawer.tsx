import { useState } from 'preact/hooks';
import { command } from '../../../core/command';
import { cx } from '../../../ui';
import { OFFICE_CHAT_STICKER_PACKS, type PackKey, type StickerPack } from '../../members/stickers';
import { chatDraft } from '../state';
import { sendOfficeChatSticker } from './send';

/** In place of what is selected in the input. */
export const insertEmojiIntoChatInput = command('insertEmojiIntoChatInput', (emoji: string) => {
  const input = document.querySelector<HTMLTextAreaElement>('#office-chat-input');
  const { text } = chatDraft.get();
  const [start, end] = [input?.selectionStart ?? text.length, input?.selectionEnd ?? text.length];
  chatDraft.set({ text: text.slice(0, start) + emoji + text.slice(end) });
  if (!input) return;
  // Now, so that the caret has a place in the new text.
  input.value = chatDraft.get().text;
  input.focus();
  input.setSelectionRange(start + emoji.length, start + emoji.length);
});

/** Where there is no room for all words, only the open tab has its own. */
function TabLabel({ label }: { label: string }) {
  const [icon, ...words] = label.split(' ');
  return (
    <>
      {icon} <span>{words.join(' ')}</span>
    </>
  );
}

const KEYS = Object.keys(OFFICE_CHAT_STICKER_PACKS) as PackKey[];
let lastKey: PackKey = 'work';

export function EmojiDrawer() {
  const [key, setKey] = useState(lastKey);
  const pack: StickerPack = OFFICE_CHAT_STICKER_PACKS[key];
  lastKey = key;
  return (
    <div id="office-chat-emoji-drawer">
      <div id="office-chat-emoji-tabs">
        {KEYS.map((each) => (
          <button
            key={each}
            type="button"
            class={cx(each === key && 'active')}
            title={OFFICE_CHAT_STICKER_PACKS[each].label}
            aria-label={OFFICE_CHAT_STICKER_PACKS[each].label}
            aria-pressed={each === key}
            onClick={() => setKey(each)}
          >
            <TabLabel label={OFFICE_CHAT_STICKER_PACKS[each].label} />
          </button>
        ))}
      </div>
      <div id="office-chat-emoji-body" class={cx(pack.kind === 'sticker' && 'stickers')}>
        {pack.kind === 'sticker'
          ? pack.items.map(({ code, icon, text }) => (
              <button
                key={code}
                type="button"
                title="클릭 시 바로 전송"
                onClick={() => sendOfficeChatSticker(code)}
              >
                <i>{icon}</i> {text}
              </button>
            ))
          : pack.emojis.map((emoji) => (
              <button key={emoji} type="button" onClick={() => insertEmojiIntoChatInput(emoji)}>
                {emoji}
              </button>
            ))}
      </div>
    </div>
  );
}
