/** Has a model read a photo, a PDF or a text in which no price table could be found. */
import {
  answerText,
  ensureWorkspaceOcrGeminiKeyLoaded,
  generateContent,
  getWorkspaceOcrGeminiKey,
  logGeminiAiUsageTelemetry,
  modelsToTry,
  multiAiProviders,
  noteOverload,
  noteRateLimit,
  parseModelJson,
  tokensOf,
} from '../../ai-engine/api';
import { encodeSharp } from '../../core/values/compress';
import { isRecord } from '../../core/values/json';
import type { QuoteExtraction } from './extraction';

/**
 * The order of trial: askGemini stops at the first model that gives a reading, so an earlier name
 * is preferred to a later one.
 */
const MODELS = [
  'gemini-3.8-flash',
  'gemini-3.6-flash',
  'gemini-3-flash-preview',
  'gemini-3.5-flash-lite',
  'gemini-3.1-flash-lite',
  'gemini-2.5-flash',
  'gemini-flash-latest',
];
const ANSWER_MS = 45_000;
const LONGEST_DOCUMENT = 10_000;
/**
 * Counted in characters of base64, where four stand for three bytes: 1,800,000 characters are an
 * image of about 1,350,000 bytes.
 */
const LARGE_IMAGE = 1_800_000;
const USAGE = 'receipt_ocr';

export const MISSING_KEY =
  'AI API 키가 필요합니다. AI 비서 상단 [🔑 API키]에서 Gemini(무료) 또는 GPT·Claude 키를 연결해 주세요.';

/**
 * The keys in this sample are those that readExtraction and itemOf look up, and isExtraction
 * accepts an answer by "items" or "is_quote". A key renamed here but not there is lost without an
 * error.
 */
const promptFor = (
  fileName: string,
) => `당신은 한국 간판·인테리어·시공 업체의 견적서, 거래명세서, 하청 단가표를 읽는 파서입니다.
첨부 파일명: "${fileName}"
문서에서 견적 정보를 읽어 아래 형태의 순수 JSON 객체 하나로만 답하세요. 마크다운 코드블록은 쓰지 마세요.
{
  "is_quote": true,
  "doc_type": "customer_quote 또는 subcontract_quote (하청·제작처가 우리 회사에 준 견적이나 단가표). 누구의 단가인지 문서에서 알 수 없으면 빈 문자열",
  "date": "YYYY-MM-DD (문서 날짜, 없으면 빈 문자열)",
  "client": "수신처 또는 거래처명 (문서에 없으면 파일명에서 추정)",
  "total_supply_amount": 0,
  "vat_included": false,
  "items": [
    {
      "name": "품목명",
      "specs": "규격·사이즈·두께 (예: 500x700 5T)",
      "qty": 1,
      "unit_price": 0,
      "amount": 0,
      "category": "LED간판/채널, 현수막/배너, 입체/스카시간판, 실사출력/메뉴판, 장비비(크레인/스카이), 인건비/시공비 중 하나 또는 업종에 맞는 품목군"
    }
  ]
}
규칙:
1. 금액, 단가, 수량은 쉼표와 "원"을 뺀 정수로 적습니다.
2. 단가가 비어 있고 금액과 수량이 있으면 단가 = 금액 ÷ 수량(반올림)입니다.
3. 견적서·단가표·거래명세서가 아닌 사진(현장 사진, 인물 사진 등)이면 "is_quote": false, "items": []로 답합니다.
4. 품목 단가에 부가세가 들어 있으면(예: "상기 금액은 부가세 포함 금액입니다.") "vat_included": true이고, 단가와 금액은 인쇄된 그대로 적습니다.`;

interface Attachment {
  mimeType: string;
  /** Without the head of a data URL. */
  base64: string;
}

/** A phone's photo would take longer to send than to read. */
async function downscaleImageBase64IfNeeded(file: Attachment): Promise<Attachment> {
  const { mimeType, base64 } = file;
  // A PDF goes out at any size, because the step below can only turn a picture into a JPEG.
  if (mimeType === 'application/pdf' || base64.length < LARGE_IMAGE) return file;
  try {
    const jpeg = await encodeSharp(`data:${mimeType};base64,${base64}`, 1800, 0.85);
    // Cuts off the head of the data URL up to its comma, since an Attachment holds bare base64.
    return { mimeType: 'image/jpeg', base64: jpeg.slice(jpeg.indexOf(',') + 1) };
  } catch {
    // A picture that can't be encoded anew is sent as it came: a slow upload is better than no
    // reading.
    return file;
  }
}

/** Anything else is talk: taken for a reading, it would mark the document as one without prices for good. */
const isExtraction = (answer: unknown): answer is QuoteExtraction =>
  isRecord(answer) && ('items' in answer || 'is_quote' in answer);

async function askGeminiModel(
  key: string,
  model: string,
  body: unknown,
): Promise<QuoteExtraction | undefined> {
  // The tests hold this call to sending the key outside the address.
  const answer = await generateContent(key, model, body, { timeoutMs: ANSWER_MS, headerOnly: true });
  if (answer.status === 429) {
    noteRateLimit(model, await answer.text());
    logGeminiAiUsageTelemetry({ source: USAGE, model, status: 'rate_limited', tokens: 0 });
  }
  if (answer.status === 503) noteOverload(model);
  // A 429 or 503 has been noted above and ends here like any other failure, with undefined, which
  // sends askGemini on to the next model.
  if (!answer.ok) return undefined;
  const said: unknown = await answer.json();
  // Logged before the answer is judged, so a model that only chatted has its tokens counted too.
  logGeminiAiUsageTelemetry({ source: USAGE, model, status: 'ok', tokens: tokensOf(said) });
  const read = parseModelJson(answerText(said));
  return isExtraction(read) ? read : undefined;
}

async function askGemini(key: string, parts: readonly object[]): Promise<QuoteExtraction> {
  const body = {
    contents: [{ role: 'user', parts }],
    generationConfig: { temperature: 0.1, responseMimeType: 'application/json' },
  };
  // One model after the other, so time-outs add up: seven of them at 45 seconds make 315.
  for (const model of modelsToTry(MODELS)) {
    // A time-out or a broken answer: the next model may do better.
    const read = await askGeminiModel(key, model, body).catch(() => undefined);
    // A reading without items counts as well. A photo that is no quote ends the loop at the first
    // model that says so.
    if (read) return read;
  }
  throw new Error('모든 Gemini Vision 모델 호출 실패(한도 초과 또는 네트워크 오류)');
}

export interface DocumentToRead extends Partial<Attachment> {
  fileName: string;
  rawText?: string;
}

/** Rejects with a text for the user. Without an attachment or a text there is nothing to read. */
export async function callGeminiQuoteExtractor({
  fileName,
  mimeType,
  base64,
  rawText,
}: DocumentToRead): Promise<QuoteExtraction | undefined> {
  // May be replaced below by the key from the list of providers.
  let googleKey = getWorkspaceOcrGeminiKey() || (await ensureWorkspaceOcrGeminiKeyLoaded());
  const providers = multiAiProviders.getOrderedConfiguredProviders();
  if (!providers.length && !googleKey) throw new Error(MISSING_KEY);

  const prompt = promptFor(fileName);
  const file = base64 && mimeType ? await downscaleImageBase64IfNeeded({ mimeType, base64 }) : undefined;
  // The text is used only where there is no file; a document with both is read from its file.
  const text = !file && rawText ? `[추출된 문서 텍스트]\n${rawText.slice(0, LONGEST_DOCUMENT)}` : '';
  if (!file && !text) return undefined;

  const question = {
    promptText: text ? `${prompt}\n\n${text}` : prompt,
    mimeType: file?.mimeType ?? '',
    base64: file?.base64 ?? '',
    source: USAGE,
  } as const;
  // Providers are asked in their order until one gives a reading. Gemini ends the loop, as
  // askGemini either returns a reading or throws: with OpenAI, Gemini and Claude in this order,
  // Claude is not asked.
  for (const { provider, key } of providers) {
    if (provider === 'gemini') {
      googleKey = key;
      break;
    }
    const answer =
      provider === 'openai'
        ? await multiAiProviders.callOpenAi({ ...question, apiKey: key, fileName })
        : await multiAiProviders.callClaude({ ...question, apiKey: key });
    // A failed call and an answer in prose are treated alike: the next provider gets the document.
    if (answer?.ok && isExtraction(answer.data)) return answer.data;
  }
  // Reached when other providers were configured and none gave a reading; having neither them nor
  // a key was refused at the start.
  if (!googleKey) throw new Error('등록된 AI 엔진으로 견적서 Vision OCR 호출에 실패했습니다.');
  return askGemini(googleKey, [
    { text: prompt },
    file ? { inline_data: { mime_type: file.mimeType, data: file.base64 } } : { text },
  ]);
}
