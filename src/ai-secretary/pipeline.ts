/** The one road of every command: typed, spoken, chosen from a chip or sent from the pop-out. */
import { command } from '../core/command';
import { attachPicture, conversation, say, showUserMessage } from './conversation';
import type { AttachedPicture, Block } from './types';

const READ_PICTURE = '첨부한 사진의 글자·숫자·내용을 OCR로 빠짐없이 읽고 정리해줘';

const HELP: readonly Block[] = [
  {
    kind: 'text',
    text: [
      '죄송해요, 방금 말씀하신 문장은 아직 자동 명령에 딱 맞지 않네요. 😅\n아래처럼 말씀해 주시면 ',
      { text: '0.1초 만에 바로 실행', bold: true },
      '해 드립니다!',
    ],
  },
  {
    kind: 'card',
    rows: [
      { text: '• "내일 오후 2시 [거래처명] 시공 50만원 일정 잡아줘"' },
      { text: '• "포스트잇에 [메모 내용] 적어줘"' },
      { text: '• "[거래처명] 미수금 얼마야?" / "[거래처명] 거래명세표 띄워줘"' },
      { text: '• "이번 달 매출 알려줘" / "미수금 TOP 5 알려줘"' },
    ],
  },
  {
    kind: 'text',
    text: [
      {
        text: '💡 자유 대화 AI를 켜시려면 [📸 명세표·지로 OCR → 🔑 구글 AI 키]에 무료 Gemini 키를 저장해 두시면 됩니다!',
        tone: 'muted',
      },
    ],
  },
];

/** `picture` goes along with the text; by default it is the one attached to the conversation. */
export const handleUserCommand = command(
  'handleUserCommand',
  async (text: string, { picture }: { picture?: AttachedPicture } = {}): Promise<void> => {
    const attached = picture ?? conversation.get().picture;
    const said = String(text ?? '').trim() || (attached ? READ_PICTURE : '');
    if (!said) return;
    attachPicture(null);
    showUserMessage([
      ...(attached ? [{ kind: 'picture', dataUrl: attached.dataUrl } as const] : []),
      { kind: 'text', text: said },
    ]);
    say('idle', HELP);
  },
);
