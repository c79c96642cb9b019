import { Button, Card, Toolbar, useEmitter } from '../../ui';
import { aiKeysChanged } from '../health';
import { engineBadgeText, keyButtonLook } from './status';
import { openAiApiKeyWizard } from './wizard';

export function AiKeyCard() {
  useEmitter(aiKeysChanged);
  const { text, look } = keyButtonLook();
  return (
    <Card
      title="🔑 AI 엔진 API 키"
      hint="한 번 저장하면 같은 회사 캘린더의 PC와 휴대폰이 함께 씁니다. Google Gemini는 무료입니다."
    >
      <Toolbar>
        <Button id="btn-settings-ai-keys" onClick={() => openAiApiKeyWizard(true)}>
          {look === 'none' ? 'API 키 연결하기' : 'API 키 관리'}
        </Button>
        {look !== 'none' && <span>{look === 'connected' ? text : engineBadgeText()}</span>}
      </Toolbar>
    </Card>
  );
}
