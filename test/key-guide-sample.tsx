/** The key guide in a frame like the OCR studio's. */
import '../src/theme.css';
import '../src/base.css';
import '../src/shell/frame/shell.css';
import { KeyGuide, KeyGuideButton, OcrEngineBadge } from '../src/ai-engine/screens/key-guide';
import { startApp } from '../src/shell/start-app';
import { Stack, Toolbar } from '../src/ui';

/**
 * The badge and the button sit in the toolbar, with the guide itself below them.
 */
const Screen = () => (
  <Stack>
    <Toolbar>
      <OcrEngineBadge />
      <KeyGuideButton />
    </Toolbar>
    <KeyGuide />
  </Stack>
);

// The guide is this program's one tab, so it needs no navigation.
void startApp([{ name: 'sample', tabs: [{ key: 'calendar', label: '달력', Screen }] }]);
