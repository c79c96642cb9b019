/*
 * Draws the top of the chat window: a title bar with the online summary and the window buttons, a
 * row of tools beneath it, and a bar of theme chips that the panel places separately. The member,
 * drawer, theme and voice buttons hold no state of their own. They toggle the one `sheet` in
 * `chat`, so opening one puts another away, and their pressed look is read back from there. Search
 * has its own observable and can stay open beside a sheet.
 */
import { presenceChanged, userChanged } from '../../../core/app-events';
import {
  Icon,
  PanelHeader,
  quietEmoji,
  Segmented,
  SmallButton,
  useEmitter,
  useObservable,
} from '../../../ui';
import { getMyMemberIdentity } from '../../members/identity';
import { onlineSummary } from '../../members/presence';
import { testChatSoundAndPopupNow } from '../../notes/arrival';
import { _SECRETARY_VOICE_PERSONAS, labelOf } from '../../voices/personas';
import { toggleMsgBellSound } from '../../voices/play';
import { useVoice } from '../../voices/voice-list';
import { toggleOfficeChatPanel } from '../actions';
import { chatSearch, toggleOfficeChatSearchBar } from '../search/search';
import { CHAT_THEMES, type ChatTheme, chat, chatPanel, setOfficeChatTheme, toggleSheet } from '../state';
import { openOfficeChatPopout } from './popout';

/**
 * The popped-out window takes its online label from this element's text, found by the id, so the
 * id has to stay as long as `payload` in the popout asks for it.
 */
function OnlineLabel() {
  // `onlineSummary` is a plain read. Without these two events the label would keep the text of its
  // last drawing.
  useEmitter(presenceChanged, userChanged);
  const { label, title } = onlineSummary();
  return (
    <span id="office-chat-online-label" title={title}>
      {quietEmoji(label)}
    </span>
  );
}

/**
 * Both the bell and the voice button follow `isOn`. When it is off they take the class
 * `voice-off`, and the second shows the muted text in place of the persona's icon and name, but
 * its press still opens the list of voices.
 */
function VoiceButtons() {
  const { isOn, persona, isBoss } = useVoice();
  const { icon, name } = _SECRETARY_VOICE_PERSONAS[persona];
  const role = isBoss ? '대표님용' : '직원용';
  const isOpen = useObservable(chat, ({ sheet }) => sheet === 'voices');
  return (
    <>
      <SmallButton
        id="office-chat-bell-btn"
        icon={isOn ? '🔔' : '🔕'}
        class={isOn ? undefined : 'voice-off'}
        title={
          isOn ? `채팅 알림음 켜짐 (${labelOf(persona)} · 클릭 시 끄기)` : '채팅 알림음 꺼짐 (클릭 시 켜기)'
        }
        onClick={() => toggleMsgBellSound(true)}
      />
      <SmallButton
        id="office-chat-voice-btn"
        variant="ghost"
        class={isOn ? undefined : 'voice-off'}
        active={isOpen}
        title={`비서 목소리: ${labelOf(persona)} (${role} · 클릭하여 루모/세파/토렌/바도/위프 선택 및 미리듣기)`}
        onClick={() => toggleSheet('voices')}
      >
        {isOn ? `${icon}${name}` : '🔇꺼짐'}
      </SmallButton>
      <SmallButton
        id="office-chat-sound-test-btn"
        variant="ghost"
        title="선택한 비서 음성 + 도착 팝업 즉시 테스트"
        onClick={() => testChatSoundAndPopupNow()}
      >
        테스트
      </SmallButton>
    </>
  );
}

export function ChatHeader() {
  // The name on the member button comes from a plain call further down, so this event is what
  // redraws it after a switch to another member.
  useEmitter(userChanged);
  const sheet = useObservable(chat, (state) => state.sheet);
  const isSearching = useObservable(chatSearch, ({ isOpen }) => isOpen);
  return (
    <>
      <PanelHeader panel={chatPanel} id="office-chat-drag-handle">
        <h2>
          <Icon emoji="💬" /> 멤버 채팅
        </h2>
        <OnlineLabel />
        <span class="spacer" />
        <SmallButton
          id="office-chat-popout-btn"
          variant="ghost"
          title="달력 프레임 밖 독립 창으로 빼기 (다른 모니터/바탕화면 자유 이동·크기 조절)"
          onClick={() => openOfficeChatPopout()}
        >
          🪟 분리
        </SmallButton>
        <SmallButton
          id="office-chat-expand-btn"
          icon="⤢"
          title="창 크게보기 / 기본크기 전환"
          onClick={chatPanel.toggleEnlarged}
        />
        <SmallButton icon="✕" title="채팅창 닫기" onClick={() => toggleOfficeChatPanel(false)} />
      </PanelHeader>
      <div class="chat-tools">
        <SmallButton
          id="office-chat-me-btn"
          variant="ghost"
          active={sheet === 'members'}
          title="클릭하여 내 채팅 이름 1초 전환"
          onClick={() => toggleSheet('members')}
        >
          나: {getMyMemberIdentity().name} ▾
        </SmallButton>
        <span class="spacer" />
        <SmallButton
          id="office-chat-search-btn"
          icon="🔍"
          active={isSearching}
          title="대화 내용·초성 검색 (Ctrl+F)"
          onClick={() => toggleOfficeChatSearchBar()}
        />
        <SmallButton
          id="office-chat-drawer-btn"
          icon="🗂️"
          active={sheet === 'media'}
          title="채팅방 서랍 (사진·링크·전화/계좌 모아보기)"
          onClick={() => toggleSheet('media')}
        />
        <SmallButton
          id="office-chat-theme-btn"
          icon="🎨"
          active={sheet === 'themes'}
          title="채팅방 배경 테마 변경"
          onClick={() => toggleSheet('themes')}
        />
        <VoiceButtons />
      </div>
    </>
  );
}

/**
 * Built once from `CHAT_THEMES`, so a theme added there gets its chip here, in the order in which
 * the themes are written. The cast is needed because `Object.keys` is typed as plain strings.
 */
const THEME_CHIPS = (Object.keys(CHAT_THEMES) as ChatTheme[]).map((value) => ({
  value,
  label: CHAT_THEMES[value],
  'data-ctheme': value,
}));

/**
 * Choosing a chip also puts this bar away: `setOfficeChatTheme` clears `sheet`, and the panel
 * draws the bar only while `sheet` is `themes`.
 */
export const ThemeBar = () => (
  <Segmented
    id="office-chat-theme-bar"
    variant="chips"
    value={useObservable(chat).theme}
    onChange={setOfficeChatTheme}
    options={THEME_CHIPS}
  />
);
