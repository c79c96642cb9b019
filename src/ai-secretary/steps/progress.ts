/** Shows that a model is at work, and which one has answered. */

import type { AiAnswer } from '../../ai-engine/api';
import { changeMessage, removeMessage, say } from '../conversation';
import type { Block } from '../types';

/**
 * Longest wait first, because the first entry whose seconds have passed is taken: at 7 seconds
 * both would fit and the 6 has to win. Before 2.5 seconds the opening note stays.
 */
const NEXT_LINES: [seconds: number, note: string][] = [
  [6, '• 세부 품목·단가 근거를 정밀 계산하고 있습니다. 곧 완료됩니다...'],
  [2.5, '• AI 모델이 최적의 답변과 실행 데이터를 생성 중입니다...'],
];

/** Shows that somebody thinks, from now until `stop`. */
export function showProgress(hasPicture: boolean) {
  const started = Date.now();
  const first = {
    title: hasPicture ? '📸 장부 OCR 엔진으로 사진 정밀 판독 중...' : '🔍 일정·장부·단가 데이터 수집 중...',
    note: hasPicture
      ? '• 장부 명세표 OCR과 동일한 초고속·초정밀 AI 비전 모델 실행 중'
      : '• 영구 기억 · 저장 견적 보관함 · 실거래 원가 검색 중',
  };
  let progress: Extract<Block, { kind: 'progress' }> = {
    kind: 'progress',
    ...first,
    seconds: 0,
    percent: 18,
  };
  const { id } = say('think', progress, { isPassing: true });
  // Merges the change into the last state and redraws the whole block, so a title set by `report`
  // survives the timer's ticks, which touch only seconds, percent and note.
  const show = (change: Partial<typeof progress>) => {
    progress = { ...progress, ...change };
    changeMessage(id, () => ({ blocks: [progress] }));
  };
  const timer = setInterval(() => {
    const seconds = (Date.now() - started) / 1000;
    const { percent } = progress;
    // Each tick adds 6 points during the first three seconds and 2 after that, up to 88. A value
    // that `report` has already lifted above 88 is left as it is.
    const grown = percent < 88 ? Math.min(88, percent + (seconds < 3 ? 6 : 2)) : percent;
    const note = NEXT_LINES.find(([from]) => seconds >= from)?.[1] ?? first.note;
    show({ seconds, percent: grown, note });
  }, 300);
  return {
    report(title: string) {
      const { percent } = progress;
      // Jumps to 52 at least, then by 12 a call up to 94: 30 becomes 52, 60 becomes 72, and 88
      // becomes 94. The outer maximum keeps the bar from running backwards.
      show({ title, percent: Math.max(percent, Math.min(94, percent < 52 ? 52 : percent + 12)) });
    },
    // Has to be called when the work ends, also after a failure, or the timer keeps ticking and
    // the message stays.
    stop() {
      clearInterval(timer);
      removeMessage(id);
    },
  };
}

export function engineName({ provider, modelName, usedLedgerOcrEngine, fallbackInfo }: AiAnswer): string {
  // Checked before the provider, since the label must also name the service whose credit ran out.
  if (fallbackInfo) {
    const missing = fallbackInfo.provider === 'claude' ? 'Claude' : 'GPT';
    return `✨ Gemini (${modelName || 'Flash'}) · ${missing} 크레딧부족→자동전환`;
  }
  if (usedLedgerOcrEngine) return `📸 장부 OCR 엔진 (${modelName || 'gemini-2.5-flash'})`;
  if (provider === 'openai') return `🤖 OpenAI GPT (${modelName || 'GPT'})`;
  if (provider === 'claude') return `🟣 Claude (${modelName || 'Claude'})`;
  if (provider === 'firebase_ai') return `✨ Firebase AI (${modelName || 'Gemini'})`;
  return `✨ 내 Gemini (${modelName || 'Flash'})`;
}
