/*
 * Shows one pack of emoji or stickers at a time, with a tab for each pack. The kind of the open
 * pack decides what a press does: an emoji is handed over for the text, while a sticker's code is
 * handed over to be sent at once. The open tab is remembered outside the component, as the drawer
 * is removed when it closes.
 */
import { useState } from 'preact/hooks';
import { cx } from '../../../ui/classes';
import { OFFICE_CHAT_STICKER_PACKS, type PackKey, type StickerPack } from '../../members/stickers';

/** Where there is no room for all words, only the open tab has its own. */
function TabLabel({ label }: { label: string }) {
  // The label is split at its spaces: "A b c" gives the icon "A" and the words "b c", which get a
  // span so that they can be styled apart from the icon.
  const [icon, ...words] = label.split(' ');
  return (
    <>
      {icon} <span>{words.join(' ')}</span>
    </>
  );
}

const KEYS = Object.keys(OFFICE_CHAT_STICKER_PACKS) as PackKey[];
/**
 * Lasts until the page is reloaded and isn't stored.
 */
let lastKey: PackKey = 'work';

interface EmojiDrawerProps {
  onEmoji: (emoji: string) => void;
  onSticker: (code: string) => void;
}

export function EmojiDrawer({ onEmoji, onSticker }: EmojiDrawerProps) {
  // `lastKey` only counts when the drawer appears; from then on `setKey` decides, and each drawing
  // writes the choice back.
  const [key, setKey] = useState(lastKey);
  const pack: StickerPack = OFFICE_CHAT_STICKER_PACKS[key];
  lastKey = key;
  return (
    <div id="office-chat-emoji-drawer">
      <div id="office-chat-emoji-tabs">
        {KEYS.map((each) => (
          <button
            key={each}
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
              <button key={code} title="클릭 시 바로 전송" onClick={() => onSticker(code)}>
                <i>{icon}</i> {text}
              </button>
            ))
          : pack.emojis.map((emoji) => (
              <button key={emoji} onClick={() => onEmoji(emoji)}>
                {emoji}
              </button>
            ))}
      </div>
    </div>
  );
}
