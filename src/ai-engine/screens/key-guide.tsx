/** How the OCR studio leads to a free Google key: a guide without one, a folded line with one. */
import './key-guide.css';
import { useState } from 'preact/hooks';
import { settings } from '#settings';
import {
  Badge,
  Button,
  cx,
  Icon,
  type MenuItem,
  SmallButton,
  Stack,
  TextInput,
  Toolbar,
  useEmitter,
  useObservable,
} from '../../ui';
import { aiKeysChanged } from '../health';
import { keptGoogleKey, typedGoogleKey } from '../keys/google-key';
import {
  clearOcrGeminiKeyForWorkspace,
  copyGoogleAiStudioUrl,
  isGuideOpen,
  keyIsVisible,
  ocrAiGuideManualState,
  openGoogleAiStudioKeyPage,
  pasteOcrGeminiKeyFromClipboard,
  saveOcrGeminiKeyForWorkspace,
  testOcrGeminiKeyConnection,
  toggleOcrAiConfigBar,
  toggleOcrGeminiKeyVisibility,
} from '../keys/guide';
import { CLASSIC_GOOGLE_PREFIX, USUAL_GOOGLE_START } from '../models/providers';

function useGuide() {
  useEmitter(aiKeysChanged, ocrAiGuideManualState, typedGoogleKey);
  return { key: keptGoogleKey(), isOpen: isGuideOpen() };
}

/** For the menu in the studio's header. */
export function useKeyGuideItem(): MenuItem {
  const { key, isOpen } = useGuide();
  const label = key
    ? `✅ 구글 AI 키 연결됨 ${isOpen ? '(접기 ▲)' : '(사용법·변경 ▾)'}`
    : `🔑 구글 무료 API ${isOpen ? '안내 접기 ▲' : '발급·사용법 열기 ▾'}`;
  return { id: 'btn-ocr-header-ai-key', label, onClick: () => toggleOcrAiConfigBar() };
}

/** Which engine the studio reads with. */
export function OcrEngineBadge() {
  const { key } = useGuide();
  return (
    <Badge id="ocr-engine-status-badge" tone={key ? 'warn' : 'success'}>
      {key
        ? '👑 초정밀 AI 비전(구글 무료 키 활성) + 🐼 PaddleOCR 하이브리드'
        : '🐼 기본 OCR 작동 중 · 💡 구글 무료 키 연결 시 정확도 대폭 상승!'}
    </Badge>
  );
}

const KeyPageLink = ({ children }: { children: string }) => (
  <a href={settings.googleKeyPageUrl} target="_blank" rel="noreferrer" onClick={openGoogleAiStudioKeyPage}>
    {children}
  </a>
);

function FoldedNotice({ hasKey }: { hasKey: boolean }) {
  return (
    <div id="ocr-ai-collapsed-notice" class={cx('ocr-key-notice', hasKey && 'connected')}>
      <Badge id="ocr-ai-collapsed-icon" tone={hasKey ? 'success' : 'info'}>
        {hasKey ? '✅ 초정밀 AI 활성' : '💡 필수 추천 · 무료'}
      </Badge>
      <span id="ocr-ai-collapsed-text">
        {hasKey ? (
          <>
            <b>구글 무료 API 키 연결 완료</b> — 거래명세표·영수증·지로 텍스트 추출이 최고 정확도로 작동
            중입니다.
          </>
        ) : (
          <>
            <b>구글 API 무료 발급 키</b>를 연결하면 명세표·영수증{' '}
            <b>텍스트·금액 추출 정확도가 대폭 높아집니다!</b> (30초 무료 발급)
          </>
        )}
      </span>
      {!hasKey && <KeyPageLink>🌐 구글 무료 키 발급 사이트 ↗</KeyPageLink>}
      <SmallButton id="btn-ocr-expand-guide" onClick={() => toggleOcrAiConfigBar(true)}>
        {hasKey ? '📖 사용방법 & 키 변경 ▾' : '📖 무료 발급 링크 & 사용방법 열기 ▾'}
      </SmallButton>
    </div>
  );
}

const STEPS = [
  ['1단계', '위 발급 페이지를 열고 구글 계정으로 로그인합니다.'],
  ['2단계', `[API 키 만들기]를 누르고, 만들어진 키(${CLASSIC_GOOGLE_PREFIX}로 시작)를 복사합니다.`],
  ['3단계', '[📋 복사한 키 붙여넣기]나 Ctrl+V로 넣고 [💾 키 저장 및 즉시 적용]을 누릅니다.'],
];

function KeyEntry({ activeKey }: { activeKey: string }) {
  const isVisible = useObservable(keyIsVisible);
  // A lookup uses what was entered here, so a key counts when it is complete, not at every letter.
  const [edited, setEdited] = useState<string>();
  const settle = () => {
    if (edited !== undefined) typedGoogleKey.set(edited);
    setEdited(undefined);
  };
  return (
    <div class="ocr-key-entry">
      <label for="ocr-gemini-key-input">
        <Icon emoji="🔑" /> API 키 입력
      </label>
      <TextInput
        id="ocr-gemini-key-input"
        type={isVisible ? 'text' : 'password'}
        placeholder={`복사한 구글 무료 API 키 (${USUAL_GOOGLE_START}...)`}
        value={edited ?? typedGoogleKey.get() ?? activeKey}
        onChange={setEdited}
        onBlur={settle}
        onEnter={() => {
          settle();
          return saveOcrGeminiKeyForWorkspace();
        }}
      />
      <Button id="btn-ocr-key-vis-toggle" onClick={() => toggleOcrGeminiKeyVisibility()}>
        {isVisible ? '🙈 숨김' : '👁️ 키 보기'}
      </Button>
      <Button onClick={() => pasteOcrGeminiKeyFromClipboard()}>📋 복사한 키 붙여넣기</Button>
      <Button onClick={() => testOcrGeminiKeyConnection()}>⚡ 연결 테스트</Button>
      <Button variant="primary" onClick={() => saveOcrGeminiKeyForWorkspace()}>
        💾 키 저장 및 즉시 적용
      </Button>
      {activeKey && (
        <Button id="btn-ocr-clear-key" variant="danger" onClick={() => clearOcrGeminiKeyForWorkspace()}>
          🗑️ 키 해제
        </Button>
      )}
    </div>
  );
}

export function KeyGuide() {
  const { key, isOpen } = useGuide();
  if (!isOpen) return <FoldedNotice hasKey={Boolean(key)} />;
  return (
    <Stack id="ocr-ai-config-bar" gap={3} class={cx('ocr-key-guide', key && 'connected')}>
      <div class="ocr-key-head">
        <Badge id="ocr-ai-guide-pill" tone={key ? 'success' : 'info'}>
          {key ? '✅ 구글 무료 AI 키 연결 완료' : '✨ 초정밀 인식 추천 · 100% 무료'}
        </Badge>
        <div>
          <strong id="ocr-ai-guide-title">
            {key
              ? '현재 구글 Gemini 무료 API 키가 연결되어 텍스트·숫자 추출 정확도가 최고 수준으로 작동 중입니다!'
              : '구글 API 무료 발급을 받아 연결하면 텍스트·숫자 추출 정확도가 비약적으로 높아집니다!'}
          </strong>
          <p class="hint">
            신용카드 없이 구글 계정만으로 30초면 발급됩니다. 하루 약 1,000장까지 무료이고, 한 번 저장하면 PC와
            휴대폰이 함께 씁니다.
          </p>
        </div>
        <SmallButton onClick={() => toggleOcrAiConfigBar(false)}>접어두기 ▲</SmallButton>
      </div>
      <Toolbar>
        <a
          class="btn"
          href={settings.googleKeyPageUrl}
          target="_blank"
          rel="noreferrer"
          onClick={openGoogleAiStudioKeyPage}
        >
          <Icon emoji="🌐" /> 1단계 클릭: 구글 AI 무료 API 키 발급 페이지 바로 열기
        </a>
        <code>{settings.googleKeyPageUrl}</code>
        <Button onClick={() => copyGoogleAiStudioUrl()}>📋 발급 링크 복사</Button>
      </Toolbar>
      <ol class="ocr-key-steps">
        {STEPS.map(([name, text]) => (
          <li key={name}>
            <b>{name}</b> {text}
          </li>
        ))}
      </ol>
      <KeyEntry activeKey={key} />
    </Stack>
  );
}
