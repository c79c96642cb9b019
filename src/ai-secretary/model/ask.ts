/** Puts a sentence that no rule understands before a model. */
import { askModels } from '../../ai-engine/api';
import { command } from '../../core/command';
import { conversation, conversationId } from '../conversation';
import { getKnownVendorList } from '../money/parties';
import type { AttachedPicture } from '../types';
import { buildLiveWorkspaceContext } from './context';
import { commandPrompt, isExactWork, isPureImageOcrIntent, readingPrompt } from './prompt';

/** Never rejects; `ok` is false when no model answered. */
export async function askGeminiCommandParser(
  text: string,
  parties: readonly string[],
  picture?: AttachedPicture | null,
  onProgress?: (title: string) => void,
) {
  const image = picture?.base64 ? { picture } : {};
  if (picture?.base64 && isPureImageOcrIntent(text)) {
    const prompt = readingPrompt(text);
    const result = await askModels({ prompt, ...image, temperature: 0.05, readsTextOnly: true, onProgress });
    return { ...result, known: '' };
  }
  const { history } = conversation.get();
  const talk = conversationId();
  const context = await buildLiveWorkspaceContext(text, parties);
  // While the workspace was read, the user may have entered another one.
  if (talk !== conversationId()) return { ok: false, known: '' } as const;
  const result = await askModels({
    prompt: commandPrompt({ text, parties, context, history }),
    ...image,
    temperature: picture?.base64 ? 0.05 : isExactWork(text) ? 0.15 : 0.25,
    onProgress,
  });
  // The figures of a picture are its own.
  return { ...result, known: picture ? '' : `${context}\n${text}` };
}

/** For a feature that reads the answer itself, as the quote studio does. */
export const askAiSecretaryRaw = command('__askAiSecretaryRaw', (text: string) =>
  askGeminiCommandParser(text, getKnownVendorList()),
);
