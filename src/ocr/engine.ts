/**
 * What the pipeline and the engines agree on. An engine reads one picture and knows nothing of the studio: it
 * reports text or a model's answer, the turn that it found and its progress, and the pipeline does the rest.
 */

/** Clockwise degrees that make the page upright. */
export type Turn = 0 | 90 | 180 | 270;

export interface ScanInput {
  /** A data URL. It stays as it is during the scan; an engine that needs it upright turns a copy. */
  image: string;
  /** The user's own firm, empty texts when unknown. A model must name the other party of the document. */
  firm: { companyName: string; bizNo: string };
  /** False once another scan, a reset or a save has replaced this one. Ask after every wait and stop then. */
  isCurrent(): boolean;
  /** The percentage and text of the progress box. Ignored when the scan is no longer current. */
  onProgress(percent: number, text: string): void;
}

/** The JSON object of a vision model or of the receipt function, as it came. The pipeline cleans it. */
export type VisionAnswer = Record<string, unknown>;

export interface EngineResult {
  /** The recognised text; empty when the engine gives an `answer`, or found nothing but a turn. */
  text: string;
  answer?: VisionAnswer;
  /** How `image` must be turned to be upright. The pipeline turns and shows it, once. */
  turn?: Turn;
  /** The model or service that read the picture. */
  engine: string;
}

/**
 * Undefined when the engine has nothing to say or isn't set up (no key, switched off). It rejects with a Korean
 * message for the user when it failed.
 */
export type Engine = (scan: ScanInput) => Promise<EngineResult | undefined>;

/** What `engines/index.ts` exports as `engines`. Importing it loads no model and no library. */
export interface Engines {
  /** An AI vision model, when the workspace has a key. Tried first. */
  vision: Engine;
  /** The device's neural engine and the cloud's services, side by side. */
  paddle: Engine;
  cloud: Engine;
  /** Needs neither key nor network. The last resort. */
  offline: Engine;
  /** Called when the studio opens, so that the first scan finds the orientation model ready. */
  warmUp(): void;
}

export const asTurn = (value: unknown): Turn => {
  const degrees = Number(value);
  return degrees === 90 || degrees === 180 || degrees === 270 ? degrees : 0;
};
