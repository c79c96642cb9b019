/** The quick buttons of checklist and quote, which the firm's devices share (`core/data/shared-lists.ts`). */
import { command } from '../../core/command';
import { firmConfig, readFirmList } from '../../core/device/firm-lists';
import { INDUSTRY_PACKS, type QuotePreset } from './packs';

export const PRESET_KEYS = {
  subtaskPresets: 'zodaz_subtask_presets',
  quotePresets: 'zodaz_quote_presets',
} as const;

function readPresets<T>(list: keyof typeof PRESET_KEYS): T[] {
  const sources = [readFirmList(PRESET_KEYS[list]), firmConfig()?.[list], INDUSTRY_PACKS.signage[list]];
  return structuredClone(sources.find((source) => Array.isArray(source) && source.length)) as T[];
}

export const getSubtaskPresets = command('getSubtaskPresets', () => readPresets<string>('subtaskPresets'));
export const getQuotePresets = command('getQuotePresets', () => readPresets<QuotePreset>('quotePresets'));

export const withoutPlus = (label: string) => label.replace(/^\+/, '');
export const presetItemName = (preset: QuotePreset) => preset.name || withoutPlus(preset.label);

/** A preset from what was typed into the editor; label and name stand in for each other. */
export function newQuotePreset(typed: {
  label: string;
  name: string;
  price: number | '';
}): QuotePreset | null {
  const name = typed.name.trim();
  const caption = withoutPlus(typed.label.trim()) || name.slice(0, 8);
  return caption ? { label: `+${caption}`, name: name || caption, price: typed.price } : null;
}
