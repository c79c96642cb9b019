import { toGiroCategory } from '../../books/documents/giro-categories';
import { command } from '../../core/command';
import { showToast } from '../../core/toast';
import { addDays, today } from '../../core/values/dates';
import { setOcrDocMode } from './fill';
import { ocrDraft } from './state';

/** A notice of an issuer that sends them all the time, before or without a picture. */
export const applyQuickGiroIssuerPreset = command(
  'applyQuickGiroIssuerPreset',
  (issuer: string, category?: string): void => {
    setOcrDocMode('giro');
    ocrDraft.set({ vendorName: issuer });
    if (category) ocrDraft.set({ giroCategory: toGiroCategory(category) }, 'issuer');
    ocrDraft.autofill('preset', { dueDate: addDays(today(), 10) });
    showToast(`🏛️ 청구기관 [${issuer}] 프리셋이 적용되었습니다!`, 'info');
  },
);
