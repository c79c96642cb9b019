/** The window's frame with a side panel that holds both cards. */
import '../src/theme.css';
import '../src/base.css';
import '../src/shell/frame/shell.css';
import '../src/shell/frame/title-bar.css';
import { SidePanel } from '../src/shell/frame/side-panel';
import { startApp } from '../src/shell/start-app';

const Screen = () => (
  <div class="calendar-layout">
    <div class="calendar-column" />
    <SidePanel>
      <section id="top-day-card">일정</section>
    </SidePanel>
  </div>
);

// Screen places only the day card itself. The other card is handed over here as the region
// 'postit-board', so it takes both parts to fill the panel.
void startApp([
  {
    name: 'sample',
    tabs: [{ key: 'calendar', label: '달력', Screen }],
    regions: { 'postit-board': () => <p>포스트잇</p> },
  },
]);
