/*
 * Builds the settings tab, whose screen collects the cards that the registered features contribute
 * and lays them out by their order. The look card made here takes the same way, so it appears only
 * because a feature lists it among its settings.
 */
import { Card, Icon } from '../ui';
import { contributed, inOrder } from './contributions';
import type { SettingsCard, Tab } from './feature';
import { useFrame } from './frame/use-frame';
import { FontScaleControl, ThemeCards } from './look/look-controls';
import { chooseTheme } from './look/themes';

function LookCard() {
  // Called for its effect on this component alone; no value is taken from it.
  useFrame();
  return (
    <Card title="🎨 테마 · 글자 크기" hint="이 기기에만 적용됩니다.">
      <ThemeCards choose={chooseTheme} />
      <div class="setting-row">
        <span>달력 글자 크기</span>
        <FontScaleControl />
      </div>
    </Card>
  );
}

export const lookCard: SettingsCard = { order: 90, Card: LookCard };

const SettingsScreen = () => (
  <div class="settings-screen">
    <h1>
      <Icon emoji="⚙️" /> 환경·메일 설정
    </h1>
    <div class="settings-cards">
      {inOrder(contributed(({ settings }) => settings)).map((card, i) => (
        <card.Card key={i} />
      ))}
    </div>
  </div>
);

export const settingsTab: Tab = { key: 'settings', label: '환경·메일 설정', Screen: SettingsScreen };
