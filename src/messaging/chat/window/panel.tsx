/*
 * Puts the chat window together: header, the sheet that is open, rooms, banner, search, notice,
 * messages and composer, inside the floating panel whose state is `chatPanel`. Which sheet is
 * drawn depends on `chat` alone, so the parts open and close one another without knowing of each
 * other. The panel also handles the keys for search and for closing, and takes pictures dropped
 * anywhere on it.
 */
import './look.css';
import './chat.css';
import { cx, FloatingPanelWindow, Icon, isComposing, useObservable, usePictureIntake } from '../../../ui';
import { VoiceMenu } from '../../voices/voice-list';
import { attachPicture, Composer } from '../compose/composer';
import { readWatchedRoom } from '../compose/send';
import { MessageList } from '../messages/message-list';
import { MediaDrawer } from '../search/media-drawer';
import { chatSearch, toggleOfficeChatSearchBar } from '../search/search';
import { SearchBar } from '../search/search-bar';
import { type ChatTheme, chat, chatPanel, draftOf } from '../state';
import { ChatHeader, ThemeBar } from './header';
import { DuplicateNameBanner, MemberMenu } from './member-menu';
import { NoticeBar } from './notice-bar';
import { RoomsBar } from './rooms-bar';

const closeSheet = () => chat.patch({ sheet: undefined });

/** Closes what was opened last, one thing at a time. False when there is nothing. */
function closeOne(): boolean {
  const { sheet, target } = chat.get();
  const draft = draftOf(target);
  // With a sheet open, the search open and a reply begun, three presses of Escape close them in
  // this order, and a fourth finds nothing and gives false. The written text is never touched
  // here.
  if (sheet) closeSheet();
  else if (chatSearch.get().isOpen) toggleOfficeChatSearchBar(false);
  else if (draft.get().reply) draft.set({ reply: undefined });
  else return false;
  return true;
}

function onKeyDown(event: KeyboardEvent): void {
  // `code` names the physical key, so the shortcut also works with a Korean input method, where
  // `key` may not be "f".
  const isFind = (event.ctrlKey || event.metaKey) && event.code === 'KeyF';
  // Escape while a syllable is being composed belongs to the input method. An Escape that closes
  // nothing returns as well, so that it can travel on to handlers outside the chat.
  if (isFind) toggleOfficeChatSearchBar(true);
  else if (event.key !== 'Escape' || isComposing(event) || !closeOne()) return;
  // Reached only when the key was used here. Otherwise the browser would open its own search, and
  // a handler further out could act on the same Escape.
  event.preventDefault();
  event.stopPropagation();
}

/**
 * Both a press and a focus that arrives by keyboard report the room as being read; `focusin`
 * bubbles up from the fields inside. The media drawer is the one sheet drawn next to the messages
 * and not above the rooms.
 */
function Content() {
  const sheet = useObservable(chat, (state) => state.sheet);
  const { isOver, areaProps } = usePictureIntake(attachPicture);
  return (
    <div
      class={cx('chat-content', isOver && 'over')}
      {...areaProps}
      onPointerDown={readWatchedRoom}
      onFocusIn={readWatchedRoom}
    >
      <ChatHeader />
      {sheet === 'themes' && <ThemeBar />}
      {sheet === 'members' && <MemberMenu />}
      {sheet === 'voices' && <VoiceMenu onChoose={closeSheet} />}
      <RoomsBar />
      <DuplicateNameBanner />
      <SearchBar />
      <NoticeBar />
      <div class="chat-middle">
        <MessageList />
        {sheet === 'media' && <MediaDrawer close={closeSheet} />}
      </div>
      <Composer />
      {isOver && (
        <div id="office-chat-drop-hint">
          <Icon emoji="📷" /> 여기에 이미지를 놓으면 채팅창에 바로 첨부됩니다
        </div>
      )}
    </div>
  );
}

/** The chat's own themes are light or dark whatever the calendar's theme is. */
const paletteOf = (theme: ChatTheme) =>
  theme === 'auto' ? undefined : theme === 'midnight' ? 'midnight' : 'frost';

export function ChatPanel() {
  // `paletteOf` gives undefined for `auto`, and the attribute is then left out. `midnight` keeps
  // its name, and the rest, such as `rose`, use `frost`.
  const theme = useObservable(chat, (state) => state.theme);
  return (
    <FloatingPanelWindow
      panel={chatPanel}
      label="멤버 채팅"
      class="office-chat"
      data-chat-theme={theme}
      data-theme={paletteOf(theme)}
      onKeyDown={onKeyDown}
    >
      <Content />
    </FloatingPanelWindow>
  );
}
