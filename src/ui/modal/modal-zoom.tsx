/** One text size for the content of all modals. */
import { command } from '../../core/command';
import { readLocalNumber, writeLocal } from '../../core/device/local-storage';
import type { StoredKey } from '../../core/device/stored';
import { observable } from '../../core/observable';
import { showToast } from '../../core/toast';
import { clamp } from '../../core/values/numbers';
import type { MenuItem } from '../action-menu';
import { Button } from '../button';
import { Field, Select } from '../forms/inputs';
import { isPhoneLayout, useObservable } from '../hooks';

const KEY = 'zodaz_modal_text_zoom_v1';
const [LEAST, MOST] = [85, 165];

function storedPercent(key: StoredKey): number | undefined {
  const percent = readLocalNumber(key);
  return percent && percent >= LEAST && percent <= MOST ? Math.round(percent) : undefined;
}

const zoom = observable(100);

/** On a phone the font scale enlarges all letters, also those in modals. */
const getModalTextZoom = command(
  'getModalTextZoom',
  () => storedPercent(KEY) ?? (isPhoneLayout() ? undefined : storedPercent('zodaz_font_scale')) ?? 100,
);

const setModalTextZoom = command('setModalTextZoom', (percent: number | string, store: boolean = true) => {
  const applied = clamp(Math.round(Number(percent)) || 100, LEAST, MOST);
  document.documentElement.style.setProperty('--modal-text-zoom', String(applied / 100));
  if (store) writeLocal(KEY, String(applied));
  zoom.set(applied);
  return applied;
});

const adjustModalTextZoom = command('adjustModalTextZoom', (step: number) => {
  const applied = setModalTextZoom(getModalTextZoom() + (Number(step) || 0));
  showToast(`🔎 팝업·프레임 글자 크기가 ${applied}%로 조절되었습니다.`);
  return applied;
});

/** Until the user chooses a size for the modals, they follow the page's font scale. */
export function followFontScale(percent: number = getModalTextZoom()) {
  setModalTextZoom(storedPercent(KEY) ?? percent, false);
}

/** For the menu of a modal's window. It stays open, because one step is seldom enough. */
export const useTextZoomItems = (): MenuItem[] => [
  {
    label: '가+ 크게',
    title: '팝업 안 글자 크게 확대 (+10% · 눈이 편한 큰글씨 모드)',
    keepsOpen: true,
    onClick: () => adjustModalTextZoom(10),
  },
  {
    label: '가- 작게',
    title: '팝업 안 글자 작게 (-10%)',
    keepsOpen: true,
    onClick: () => adjustModalTextZoom(-10),
  },
  {
    label: `🔍 ${useObservable(zoom)}%`,
    title: '클릭하면 기본 글자 크기(100%)로 되돌립니다',
    keepsOpen: true,
    onClick: () => setModalTextZoom(100),
  },
];

const CHOICES = [
  { value: 90, label: '90% (조금 작게)' },
  { value: 100, label: '100% (기본 크기)' },
  { value: 110, label: '110% (조금 크게)' },
  { value: 120, label: '120% (크게 · 추천)' },
  { value: 130, label: '130% (더 크게 · 시안성 강화)' },
  { value: 145, label: '145% (매우 크게 · 큰글씨 모드)' },
  { value: 160, label: '160% (최대 확대)' },
];

/** The same setting as a field of the settings tab. */
export function ModalZoomSetting() {
  const value = useObservable(zoom);
  const isListed = CHOICES.some((choice) => choice.value === value);
  const options = isListed ? CHOICES : [...CHOICES, { value, label: `${value}% (사용자 설정)` }];
  return (
    <Field id="cfg-modal-zoom-select" label="🔎 팝업·프레임(견적/원장/일정창) 글자 크기:">
      <Button onClick={() => adjustModalTextZoom(-10)}>가- 작게</Button>
      <Select value={value} options={options} onChange={(percent) => setModalTextZoom(percent)} />
      <Button onClick={() => adjustModalTextZoom(10)}>가+ 크게</Button>
    </Field>
  );
}
