/** Choosing the voice that announces messages: the chat's menu and the settings' card. */
import './voices.css';
import { userChanged } from '../../core/app-events';
import type { SettingsCard } from '../../shell/feature';
import {
  Badge,
  Button,
  Card,
  cx,
  Icon,
  quietEmoji,
  SmallButton,
  Toolbar,
  useEmitter,
  useObservable,
} from '../../ui';
import { isBossMember } from '../members/identity';
import {
  _SECRETARY_VOICE_ORDER,
  _SECRETARY_VOICE_PERSONAS,
  clipOf,
  labelOf,
  type PersonaKey,
} from './personas';
import {
  getAiGreetingClipInfo,
  getSecretaryVoiceClipInfo,
  playAiSecretaryGreetingVoice,
  previewSecretaryVoice,
  selectSecretaryVoicePersona,
  toggleAiGreetingVoice,
  toggleMsgBellSound,
  voiceSettings,
} from './play';

/**
 * The role is a plain function call and not part of voiceSettings, so a change of user would not
 * redraw anything by itself. Listening to userChanged covers that. Components get the settings and
 * the role together and redraw when either changes.
 */
export function useVoice() {
  useEmitter(userChanged);
  return { ...useObservable(voiceSettings), isBoss: isBossMember() };
}

interface VoiceListProps {
  /** What stands beside the chosen one. */
  mark: string;
  /**
   * Words the row's heading, since the two places differ: the menu shows icon and name, the card
   * puts the label from labelOf after the icon.
   */
  title: (key: PersonaKey) => string;
  /**
   * Runs after a voice is chosen, not after a preview. The settings card leaves it out, as its
   * list has nothing more to do then.
   */
  onChoose?: () => void;
}

const VoiceList = ({ mark, title, onChoose }: VoiceListProps) => {
  // The list subscribes for itself, so its mark moves to the new voice wherever it is shown,
  // without the parent passing the choice down.
  const { persona, isBoss } = useVoice();
  return (
    <ul class="voice-list">
      {_SECRETARY_VOICE_ORDER.map((key) => (
        <li key={key} class={cx(key === persona && 'active')}>
          <button
            class="voice-choice"
            aria-pressed={key === persona}
            onClick={() => {
              // This one call stores the voice, switches announcements on, plays a sample and
              // shows a toast. It comes before onChoose, so the new choice is already in place
              // when the parent reacts.
              selectSecretaryVoicePersona(key);
              onChoose?.();
            }}
          >
            <b>{title(key)}</b> {key === persona && <Badge tone="primary">{mark}</Badge>}
            <small>
              {_SECRETARY_VOICE_PERSONAS[key].desc} · {clipOf(key, isBoss).fileName}
            </small>
          </button>
          <SmallButton
            variant="ghost"
            title={`${labelOf(key)} 미리듣기`}
            onClick={() => previewSecretaryVoice(key)}
          >
            ▶ 미리듣기
          </SmallButton>
        </li>
      ))}
    </ul>
  );
};

/**
 * Leaves out the word 비서 that labelOf puts before the name: wisp gives "👧 위프" here and "비서 위프"
 * there.
 */
const iconAndName = (key: PersonaKey) =>
  `${_SECRETARY_VOICE_PERSONAS[key].icon} ${_SECRETARY_VOICE_PERSONAS[key].name}`;

/**
 * The wording in quotes is looked up while drawing, by a function that subscribes to nothing. It
 * stays current because useVoice redraws the menu. The switch here is called without a sample, so
 * turning it on shows a toast and stays silent.
 */
export function VoiceMenu({ onChoose }: { onChoose: () => void }) {
  const { isOn, isBoss } = useVoice();
  return (
    <div id="office-chat-voice-menu" class="chat-sheet">
      <header>
        <h3>{quietEmoji('🎙️ 비서 목소리 선택')}</h3>
        <SmallButton active={isOn} onClick={() => toggleMsgBellSound()}>
          {isOn ? '🔔 알림음 ON' : '🔕 알림음 OFF'}
        </SmallButton>
      </header>
      <p class="hint">
        {isBoss ? quietEmoji('👑 대표님용') : quietEmoji('👤 직원용')} · "
        {getSecretaryVoiceClipInfo().mention}"
      </p>
      <VoiceList mark="선택됨" title={iconAndName} onChoose={onChoose} />
    </div>
  );
}

function VoiceCard() {
  // Keep this call even if fewer of its values are needed: the two clip lookups below read the
  // present state without subscribing, so this is what redraws them after a change of voice or
  // user.
  const { isOn, isGreetingOn, isBoss, persona } = useVoice();
  // Called without a key, it describes the chosen voice, so the file named in the card is the one
  // an incoming message plays.
  const clip = getSecretaryVoiceClipInfo();
  // Looked up separately because the greeting has its own recording, with its own switch and
  // preview further down the card.
  const greeting = getAiGreetingClipInfo();
  return (
    <Card
      id="settings-chat-voice-card"
      title="🎙️ 채팅 비서 음성 알림 설정"
      hint="루모 · 세파 · 토렌 · 바도 · 위프 · 대표님/직원 자동 분기. 채팅과 쪽지가 오면 대표님께는 “대표님, 채팅 왔어요”, 직원에게는 “채팅 왔어요”라고 알려 드립니다. 연달아 와도 1.5초에 한 번만 울립니다."
    >
      <div id="settings-chat-voice-body" class="voice-settings">
        <p>
          <b>{isBoss ? quietEmoji('👑 현재 계정: 대표님(관리자)') : quietEmoji('👤 현재 계정: 직원')}</b> — "
          {clip.mention}"<small class="hint"> 재생 파일: {clip.fileName}</small>
        </p>
        <Toolbar>
          <Button active={isOn} onClick={() => toggleMsgBellSound()}>
            {isOn ? '🔔 알림음 켜짐 (ON)' : '🔕 알림음 꺼짐 (OFF)'}
          </Button>
          <Button onClick={() => previewSecretaryVoice(persona)}>▶ 선택 목소리 미리듣기</Button>
        </Toolbar>
        <VoiceList
          mark="✓ 사용중"
          title={(key) => `${_SECRETARY_VOICE_PERSONAS[key].icon} ${labelOf(key)}`}
        />
        <p>
          <b>
            <Icon emoji="🤖" /> AI 비서 열기 인사 음성
          </b>{' '}
          — {isBoss ? quietEmoji('👑 대표님') : quietEmoji('👤 직원')}: "{greeting.mention}"
        </p>
        <Toolbar>
          <Button active={isGreetingOn} onClick={() => toggleAiGreetingVoice(true)}>
            {isGreetingOn ? '🔊 인사음 ON' : '🔇 인사음 OFF'}
          </Button>
          <Button onClick={() => playAiSecretaryGreetingVoice(true)}>▶ 인사 미리듣기</Button>
        </Toolbar>
      </div>
    </Card>
  );
}

/**
 * Hands over the component itself, not a drawn element, so its hooks first run when something
 * renders it.
 */
export const voiceCard: SettingsCard = { order: 45, Card: VoiceCard };
