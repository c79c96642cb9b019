/*
 * Builds a printable manual from the cards available and shows it as a document of its own. The
 * command collects the cards once and takes both the subtitle and the sections from that list, so
 * the two agree. The sheet is then turned into HTML for the viewer, and the print bar is added
 * when the document has loaded.
 */
import { command } from '../core/command';
import {
  A4Sheet,
  Button,
  documentHtml,
  printShownDocument,
  renderDocumentControls,
  showDocument,
} from '../ui';
import { availableCards, type Topic } from './cards';
import { ItemList } from './items';
import css from './print.css?inline';

const TITLE = '누브라 AI 비서 v1.0.1 전 기능 상세 사용설명서';

/** The subtitle names a subject once the manual has its card. */
const SUBJECTS: [Topic, string][] = [
  ['m_ai', 'AI 명령 비서'],
  ['m_ocr', '고속 장부 OCR'],
  ['m_ocr', '지로 납부기한 달력자동등록'],
  ['m_designer', '디자인소스 필수사이트'],
  ['m_hometax', '홈택스·메일·카톡 통합 마스터 가이드'],
];

const printBar = (
  <div class="print-bar">
    <Button variant="primary" onClick={() => printShownDocument()}>
      🖨️ 인쇄
    </Button>
  </div>
);

/** Always all cards, whichever is on the screen. */
export const printUserManualModal = command('printUserManualModal', () => {
  const cards = availableCards();
  // The order is that of SUBJECTS, not of the cards. A topic may stand there twice: one m_ocr card
  // brings both of its names into the subtitle.
  const subjects = SUBJECTS.filter(([subject]) => cards.some(({ topic }) => topic === subject));
  const sheet = (
    <A4Sheet class="manual-sheet">
      <h1>📘 {TITLE}</h1>
      <p>{subjects.map(([, name]) => name).join(' · ')}</p>
      {cards.map(({ topic, title, items }) => (
        <section key={topic}>
          <h3>{title}</h3>
          <ItemList items={items} />
        </section>
      ))}
    </A4Sheet>
  );
  showDocument({
    html: documentHtml(sheet, { title: TITLE, css }),
    title: TITLE,
    // The button needs its click handler, which HTML text cannot carry, so it is rendered into the
    // loaded document.
    onLoad: (doc) => renderDocumentControls(doc, printBar),
  });
});
