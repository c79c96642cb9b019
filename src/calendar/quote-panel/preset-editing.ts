/** Changes to the quick buttons: by hand in their editors, or wholesale by an industry pack. */

import { findPack, INDUSTRY_PACKS, type QuotePreset } from '../../books/quotes/packs';
import {
  getQuotePresets,
  getSubtaskPresets,
  newQuotePreset,
  PRESET_KEYS,
  withoutPlus,
} from '../../books/quotes/presets';
import { getWorkItems, saveWorkItems } from '../../books/work-items';
import { DEFAULT_WORK_ITEMS } from '../../books/work-kinds';
import { command } from '../../core/command';
import {
  firmConfig,
  firmListKey,
  firmListsRestored,
  saveFirmConfig,
  writeFirmList,
} from '../../core/device/firm-lists';
import { removeLocal } from '../../core/device/local-storage';
import { emitter } from '../../core/emitter';
import { refuse } from '../../core/refuse';
import { sameValue } from '../../core/sync/merge/values';
import { showToast } from '../../core/toast';
import { holds } from '../../core/user/desk';
import { confirmAction, createDraft, unfold } from '../../ui';

export const presetsChanged = emitter();
// Lists that are restored from elsewhere don't pass through `savePresets`, so the bars have to be
// told separately or they would go on showing the old buttons.
firmListsRestored.on(() => presetsChanged.emit());

/** Which editor bars are open, and what has been typed into them. */
export const presetEditors = createDraft({
  isSubtaskEditorOpen: false,
  subtaskText: '',
  isQuoteEditorOpen: false,
  switchesAllMenus: true,
  label: '',
  name: '',
  price: 0,
});
holds([presetEditors.keep], { storedAs: 'quote-buttons' });

/** False, after an error message, when neither localStorage nor the host has taken the list. */
async function savePresets(list: keyof typeof PRESET_KEYS, presets: readonly unknown[]): Promise<boolean> {
  // Kept as text so that the list can be compared by content with what the host holds afterwards.
  const json = JSON.stringify(presets);
  const isLocal = writeFirmList(PRESET_KEYS[list], presets);
  // The bars change at once, before the slower answer of the host. A failure there is only logged,
  // because the local copy may be enough; the lines below decide.
  presetsChanged.emit();
  await saveFirmConfig({ [list]: presets }).catch((error) =>
    console.warn('Presets not kept by the host:', error),
  );
  if (isLocal) return true;
  // The local write has failed, so success depends on the host's configuration now holding exactly
  // this list. Without a configuration the comparison fails as well, and the user is told.
  if (JSON.stringify(firmConfig()?.[list]) !== json)
    return refuse('저장 공간이 부족해 빠른 버튼을 저장하지 못했습니다.', 'error');
  // The older list in localStorage would be read before the host's.
  removeLocal(firmListKey(PRESET_KEYS[list]));
  // The list is now read from another place than at the first emit, so the bars have to read it
  // again.
  presetsChanged.emit();
  return true;
}

const saveSubtaskPresets = command('saveSubtaskPresets', (presets: readonly string[]) =>
  savePresets('subtaskPresets', presets),
);
const saveQuotePresets = command('saveQuotePresets', (presets: readonly QuotePreset[]) =>
  savePresets('quotePresets', presets),
);

export const toggleSubtaskPresetEditor = command('toggleSubtaskPresetEditor', () =>
  presetEditors.set({ isSubtaskEditorOpen: !presetEditors.get().isSubtaskEditorOpen }),
);

/** With `true` it opens the bar, never closes it, and scrolls to it. */
export const toggleQuotePresetEditor = command('toggleQuotePresetEditor', (reveal?: boolean) => {
  // `reveal` has to be exactly `true` to force the bar open; any other value toggles it.
  presetEditors.set({ isQuoteEditorOpen: reveal === true || !presetEditors.get().isQuoteEditorOpen });
  if (reveal !== true) return;
  // The bar is not in the document until the changed draft has been rendered. Looked up right
  // away, a bar that was closed would not be found.
  setTimeout(() => {
    const bar = document.getElementById('quote-preset-editor-bar');
    unfold(bar);
    bar?.scrollIntoView({ behavior: 'smooth', block: 'center' });
  });
});

export const addCustomSubtaskPreset = command('addCustomSubtaskPreset', async (): Promise<void> => {
  // The text is stored without its plus sign, because the bar puts one in front of it. The second
  // trim takes the space that a text like "+ 실측" leaves behind.
  const text = withoutPlus(presetEditors.get().subtaskText.trim()).trim();
  if (!text) return showToast('추가할 체크리스트 버튼 이름을 입력해 주세요.', 'warn');
  // Emptied before the save is awaited, so a second Enter in the meantime finds no text and can't
  // add the same button twice.
  presetEditors.set({ subtaskText: '' });
  if (!(await saveSubtaskPresets([...getSubtaskPresets(), text]))) return;
  showToast(`✨ [+${text}] 체크리스트 빠른 버튼이 추가되었습니다!`, 'success');
});

export const addCustomQuotePreset = command('addCustomQuotePreset', async (): Promise<void> => {
  const { label, name, price } = presetEditors.get();
  // A price of 0 in the draft means that none was typed, so it goes on as an empty string. The
  // result is missing when there is neither a label nor a name to make a button from.
  const preset = newQuotePreset({ label, name, price: price || '' });
  if (!preset) return showToast('추가할 품목 버튼 이름이나 품명을 입력해 주세요.', 'warn');
  presetEditors.set({ label: '', name: '', price: 0 });
  if (!(await saveQuotePresets([...getQuotePresets(), preset]))) return;
  showToast(`✨ [${preset.label}] 빠른 견적 버튼이 추가되었습니다!`, 'success');
});

/**
 * Shared by both editors. It builds a new list without the given position and leaves the current
 * one as it is. The last remaining button is refused, so a bar can't be emptied by hand.
 */
async function removeAt<T>(
  index: number,
  presets: readonly T[],
  save: (presets: readonly T[]) => Promise<boolean>,
  called: string,
): Promise<void> {
  if (presets.length <= 1) return showToast(`최소 1개의 ${called} 버튼은 유지해야 합니다.`, 'warn');
  await save(presets.filter((_, at) => at !== index));
}

export const removeCustomSubtaskPreset = command('removeCustomSubtaskPreset', (index: number) =>
  removeAt(index, getSubtaskPresets(), saveSubtaskPresets, '체크'),
);

export const removeCustomQuotePreset = command('removeCustomQuotePreset', (index: number) =>
  removeAt(index, getQuotePresets(), saveQuotePresets, '품목'),
);

const PACKS = Object.values(INDUSTRY_PACKS);
/**
 * Gives the labels of the entries that match no ready one. For quote presets the whole entry is
 * compared, not the label alone, so a ready button with another price counts as the user's own.
 */
export const ownOf = <T>(list: readonly T[], ready: readonly T[], labelOf: (entry: T) => string) =>
  list.flatMap((entry) => (ready.some((each) => sameValue(each, entry)) ? [] : labelOf(entry)));

/**
 * Taken from all packs, not just the chosen one: buttons left by an earlier pack can be had again
 * at any time, so replacing them needs no question.
 */
const readyButtons = PACKS.flatMap(({ quotePresets }) => quotePresets);
const ownQuotePresets = () => ownOf(getQuotePresets(), readyButtons, ({ label }) => label);
const readySteps = PACKS.flatMap(({ subtaskPresets }) => subtaskPresets);
const ownSubtaskPresets = () => ownOf(getSubtaskPresets(), readySteps, (text) => text);
const readyKinds = PACKS.flatMap(({ workItems }) => workItems.map(({ name }) => name));
/**
 * Work items are compared by name alone, unlike the presets: one that was changed under a ready
 * name isn't listed as the user's own.
 */
const ownWorkItems = () => getWorkItems().flatMap(({ name }) => (readyKinds.includes(name) ? [] : name));

/** Asks only when something would go that the user has made. */
export async function mayReplace(own: readonly string[]): Promise<boolean> {
  const text = `직접 만든 항목 ${own.length}개가 지워집니다: ${own.join(', ')}\n바꿀까요?`;
  // With nothing of their own to lose, this is true without a dialog.
  return !own.length || confirmAction({ text, confirmLabel: '지우고 바꾸기', danger: true });
}

export const resetWorkItems = async () =>
  void ((await mayReplace(ownWorkItems())) && (await saveWorkItems(DEFAULT_WORK_ITEMS)));

export const applyFullIndustryPack = command('applyFullIndustryPack', async (key: string): Promise<void> => {
  const pack = findPack(key);
  // One question covers all three lists, before the first is touched. An unknown key ends here
  // without a message.
  if (!pack || !(await mayReplace([...ownWorkItems(), ...ownQuotePresets(), ...ownSubtaskPresets()]))) return;
  // Each item is copied, so later changes to the saved work items can't reach into the pack
  // itself. The three saves run one after another, and the first that is refused ends the run
  // without the message of success.
  if (!(await saveWorkItems(pack.workItems.map((item) => ({ ...item }))))) return;
  if (!(await saveQuotePresets(pack.quotePresets)) || !(await saveSubtaskPresets(pack.subtaskPresets)))
    return;
  showToast(`🎯 [${pack.title}] 맞춤 업무항목 · 견적버튼 · 체크리스트가 일괄 적용되었습니다!`, 'success');
});

export const applyQuoteIndustryTemplate = command('applyQuoteIndustryTemplate', async (key: string) => {
  // The checkbox turns this into the full switch, which asks its own question about all three
  // lists, so nothing may be asked or saved before this line.
  if (presetEditors.get().switchesAllMenus) return applyFullIndustryPack(key);
  // Unlike the full switch, an unknown key gives the sign pack here.
  const pack = findPack(key) ?? INDUSTRY_PACKS.signage;
  if (!(await mayReplace(ownQuotePresets())) || !(await saveQuotePresets(pack.quotePresets))) return;
  showToast(`${pack.title} 맞춤 견적 품목 버튼으로 전환되었습니다!`, 'success');
});
