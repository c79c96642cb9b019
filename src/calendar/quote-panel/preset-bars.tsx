/** The quick buttons of checklist and quote in the event modal, their editors, and the industry pickers. */
import './preset-bars.css';
import type { ComponentChildren } from 'preact';
import { useEffect } from 'preact/hooks';
import { INDUSTRY_PACKS, type IndustryPack, type QuotePreset } from '../../books/quotes/packs';
import { getQuotePresets, getSubtaskPresets, PRESET_KEYS, presetItemName } from '../../books/quotes/presets';
import { command } from '../../core/command';
import { formatWon } from '../../core/values/money';
import {
  Button,
  Checkbox,
  MoneyInput,
  quietEmoji,
  Section,
  SmallButton,
  Spacer,
  Stack,
  TextInput,
  Toolbar,
  useEmitter,
} from '../../ui';
import { addSubtaskQuick } from '../event-modal/draft';
import { ListOwner } from './list-owner';
import {
  addCustomQuotePreset,
  addCustomSubtaskPreset,
  applyFullIndustryPack,
  applyQuoteIndustryTemplate,
  presetEditors,
  presetsChanged,
  removeCustomQuotePreset,
  removeCustomSubtaskPreset,
  toggleQuotePresetEditor,
  toggleSubtaskPresetEditor,
} from './preset-editing';
import { addQuoteItemRow } from './quote-draft';

/**
 * Longer checklist texts are cut to this many characters plus an ellipsis so that the bar stays
 * compact; a text of exactly nine is shown whole. The full text remains in the tooltip and is what
 * a click adds.
 */
const CAPTION_LENGTH = 9;

/**
 * Looks the text up at the time of the click. An index that the list no longer reaches gives
 * `undefined`, and then nothing is added.
 */
const triggerSubtaskPreset = command('triggerSubtaskPreset', (index: number): void => {
  const text = getSubtaskPresets()[index];
  if (text) addSubtaskQuick(text);
});

/**
 * Adds one piece under the preset's item name. A price of 0 is passed on as an empty string, so
 * the row starts with an empty price field to be typed into, not with a price of zero.
 */
const triggerQuotePreset = command('triggerQuotePreset', (index: number): void => {
  const preset = getQuotePresets()[index];
  if (preset) addQuoteItemRow(presetItemName(preset), 1, preset.price || '');
});

/**
 * The frame around one entry in an editor's list. The chip knows nothing of its position; the
 * caller closes over the index in `onRemove`.
 */
const Chip = ({ onRemove, children }: { onRemove: () => unknown; children: ComponentChildren }) => (
  <span class="preset-chip">
    {children}
    <SmallButton icon="✕" title="삭제" onClick={onRemove} />
  </span>
);

/**
 * Draws the buttons and, when open, the editor from the same `presets` array, so the index of a
 * chip and that of a button mean the same entry. Adding or removing goes through the saved list,
 * whose emitter then renders the bar again.
 */
export function SubtaskPresetBar() {
  useEmitter(presetsChanged, presetEditors);
  // The open state lives in the shared draft and outlives the component. Without this cleanup the
  // editor would still be open the next time the bar is shown. What has been typed is left alone.
  useEffect(() => () => presetEditors.set({ isSubtaskEditorOpen: false }), []);
  const presets = getSubtaskPresets();
  const isOpen = presetEditors.get().isSubtaskEditorOpen;
  return (
    <Stack gap={2} class="preset-bar">
      <Toolbar>
        <div id="subtask-preset-tags" class="preset-tags">
          {presets.map((text, index) => (
            <SmallButton key={index} title={`${text} 추가`} onClick={() => triggerSubtaskPreset(index)}>
              {`+${text.length > CAPTION_LENGTH ? `${text.slice(0, CAPTION_LENGTH)}…` : text}`}
            </SmallButton>
          ))}
        </div>
        <SmallButton
          variant="ghost"
          active={isOpen}
          title="자주 쓰는 체크리스트 버튼을 직접 추가·삭제합니다"
          onClick={toggleSubtaskPresetEditor}
        >
          ⚙️ 버튼편집
        </SmallButton>
      </Toolbar>
      {isOpen && (
        <Stack id="subtask-preset-editor-bar" gap={2} class="preset-editor">
          <Toolbar>
            <TextInput
              id="new-subtask-preset-input"
              placeholder="자주 쓰는 체크항목 버튼 추가 (예: 옥외광고물 허가, 한전 신청, 어닝 발주)"
              {...presetEditors.bind('subtaskText')}
              onEnter={addCustomSubtaskPreset}
            />
            <Button onClick={addCustomSubtaskPreset}>+ 빠른버튼 추가</Button>
          </Toolbar>
          <Toolbar id="subtask-preset-manage-chips">
            {presets.map((text, index) => (
              <Chip key={index} onRemove={() => removeCustomSubtaskPreset(index)}>{`+${text}`}</Chip>
            ))}
          </Toolbar>
          <ListOwner name={PRESET_KEYS.subtaskPresets} list={presets} />
        </Stack>
      )}
    </Stack>
  );
}

/**
 * The item name goes before the label because it is what the row will be called. A missing or zero
 * price is left out: with a price it reads like "LED 아크릴 네온사인 (150,000원) 추가".
 */
const presetTooltip = ({ label, name, price }: QuotePreset) =>
  `${name || label}${price ? ` (${formatWon(price)})` : ''} 추가`;

/** One button per quote preset, for a `Toolbar` of the event modal or the studio. */
export function QuotePresetButtons({ id, onPick }: { id: string; onPick: (index: number) => void }) {
  // Listens for changed presets itself, so it stays current wherever it is placed, without help
  // from the component around it. What a click does is left to `onPick`, which gets the position
  // in the list.
  useEmitter(presetsChanged);
  return (
    <div id={id} class="preset-tags">
      {getQuotePresets().map((preset, index) => (
        <SmallButton key={index} title={presetTooltip(preset)} onClick={() => onPick(index)}>
          {quietEmoji(preset.label)}
        </SmallButton>
      ))}
    </div>
  );
}

type Packs = Readonly<Record<string, IndustryPack>>;
/**
 * Shows the title but hands on the key, by which the handlers find the pack. The sign pack is
 * marked as the default; it is also the one `applyQuoteIndustryTemplate` falls back on for an
 * unknown key.
 */
const PackButtons = ({ packs, onPick }: { packs: Packs; onPick: (key: string) => unknown }) => (
  <div class="pack-buttons">
    {Object.entries(packs).map(([key, { title }]) => (
      <SmallButton key={key} onClick={() => onPick(key)}>
        {title + (key === 'signage' ? ' (기본)' : '')}
      </SmallButton>
    ))}
  </div>
);

/**
 * Needs both emitters: the drafts for what is typed, and the presets for the chips below. Picking
 * a pack here changes only the quote buttons or all three menus, depending on the checkbox, which
 * is read when the pack is clicked.
 */
function QuotePresetEditor() {
  useEmitter(presetsChanged, presetEditors);
  // Ties an input to its draft field, gives it an id such as `new-quote-preset-name`, and lets
  // Enter add the button from any of the three. The key has to be a field of the draft as well as
  // a part of the id.
  const field = <K extends 'label' | 'name' | 'price'>(key: K) => ({
    ...presetEditors.bind(key),
    id: `new-quote-preset-${key}`,
    onEnter: addCustomQuotePreset,
  });
  return (
    <Stack id="quote-preset-editor-bar" gap={2} class="preset-editor">
      <Toolbar>
        <b>{quietEmoji('🎯 간판·옥외광고 기본 프리셋 및 품목 버튼 편집')}</b>
        <Spacer />
        <Checkbox id="chk-sync-all-industry-menus" {...presetEditors.bind('switchesAllMenus')}>
          업무말머리·체크리스트도 함께 전환
        </Checkbox>
      </Toolbar>
      <PackButtons packs={INDUSTRY_PACKS} onPick={applyQuoteIndustryTemplate} />
      <Toolbar>
        <TextInput {...field('label')} placeholder="버튼 표시명 (예: +LED네온)" />
        <TextInput {...field('name')} placeholder="내역 표기 품명 (예: LED 아크릴 네온사인)" />
        <MoneyInput {...field('price')} placeholder="기본단가(선택)" />
        <Button onClick={addCustomQuotePreset}>+ 버튼 추가</Button>
      </Toolbar>
      <Toolbar id="quote-preset-manage-chips">
        {getQuotePresets().map(({ label, name, price }, index) => (
          <Chip key={index} onRemove={() => removeCustomQuotePreset(index)}>
            <b>{quietEmoji(label)}</b>
            <span class="hint">{price ? `(${name} · ${formatWon(price)})` : `(${name})`}</span>
          </Chip>
        ))}
      </Toolbar>
      <ListOwner name={PRESET_KEYS.quotePresets} list={getQuotePresets()} />
    </Stack>
  );
}

export function QuotePresetBar() {
  // Only the open state matters here. The buttons and the editor listen for changed presets on
  // their own.
  useEmitter(presetEditors);
  // Closes the editor when the bar goes away, since the shared draft would otherwise keep it open
  // for the next event.
  useEffect(() => () => presetEditors.set({ isQuoteEditorOpen: false }), []);
  const isOpen = presetEditors.get().isQuoteEditorOpen;
  // The handlers without arguments are wrapped in functions of their own. Passed directly,
  // `addQuoteItemRow` would get the click event where it expects an item name.
  return (
    <Stack gap={2} class="preset-bar">
      <Toolbar>
        <QuotePresetButtons id="quote-preset-tags" onPick={triggerQuotePreset} />
        <SmallButton onClick={() => addQuoteItemRow()}>+품목직접추가</SmallButton>
        <SmallButton variant="ghost" active={isOpen} onClick={() => toggleQuotePresetEditor()}>
          ⚙️ 업종·품목버튼 설정
        </SmallButton>
      </Toolbar>
      {isOpen && <QuotePresetEditor />}
    </Stack>
  );
}

/**
 * Takes the sign pack out by destructuring into a copy, so `INDUSTRY_PACKS` keeps it for the quote
 * editor, where it is offered too.
 */
const { signage: _, ...OTHER_TRADES } = INDUSTRY_PACKS;

/** For the work-items modal, whose own list begins as that of a sign shop. */
export const IndustryPackButtons = () => (
  <Section title="🎯 내 업종 맞춤 메뉴 1클릭 일괄 세팅 (업무항목 + 견적버튼 + 체크리스트 자동 전환)">
    <PackButtons packs={OTHER_TRADES} onPick={applyFullIndustryPack} />
  </Section>
);
