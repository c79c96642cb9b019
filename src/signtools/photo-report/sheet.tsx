/** The report on paper. */

import { command } from '../../core/command';
import { isWebAddress } from '../../core/device/images';
import { showToast } from '../../core/toast';
import { holds } from '../../core/user/desk';
import { today } from '../../core/values/dates';
import { openInAppPrintableViewer } from '../../output/viewer';
import {
  A4Sheet,
  askWhichWay,
  Button,
  closeInAppPrintableViewer,
  documentHtml,
  observable,
  printShownDocument,
  renderDocumentControls,
} from '../../ui';
import { readCardPicture, warnOfMissing } from '../drawing/pictures';
import {
  getSupplierInfoForReport,
  LAYOUTS,
  type PhotoReport,
  type PhotoReportItem,
  pageCount,
  type ReportLayout,
  reportDraft,
  type SupplierReportInfo,
  UNSORTED,
} from './report';
import css from './sheet.css?inline';

/**
 * Picks the colour class of a tag from words in the stage. The finished stages are tested first,
 * so a text with both 완료 and 전 counts as `after`. Whatever matches neither is `mid`, such as '시공
 * 중' and also the unsorted '현장 사진'.
 */
function tagClass(stage: string): string {
  if (/완료|마감/.test(stage)) return 'after';
  return stage.includes('전') ? 'before' : 'mid';
}

/** A background and not an image: the PDF converter of browsers can't crop images. */
const Photo = ({ src, fit }: { src: string; fit: PhotoReport['fit'] }) => (
  <div class="photo" style={{ backgroundImage: `url(${JSON.stringify(src)})`, backgroundSize: fit }} />
);

/**
 * The caption for a photo that has none: '시공 전' becomes '시공 전 현장 사진' in the large layout and '시공 전
 * 상태 확인' in the others. The unsorted stage stands alone, as it would otherwise read '현장 사진 현장 사진'.
 */
function captionOf(stage: string, layout: ReportLayout): string {
  if (stage === UNSORTED) return stage;
  return layout === 'large2' ? `${stage} 현장 사진` : `${stage} 상태 확인`;
}

interface CellProps {
  photo: PhotoReportItem;
  /**
   * Counts from 1 through the whole report and doesn't start again on a new page.
   */
  number: number;
  report: PhotoReport;
}

const Cell = ({ photo: { src, stage, caption }, number, report }: CellProps) => (
  <figure>
    <header>
      <b class={`tag ${tagClass(stage)}`}>{stage}</b>
      <span>사진 #{number}</span>
    </header>
    <Photo src={src} fit={report.fit} />
    <figcaption>{caption.trim() || captionOf(stage, report.layout)}</figcaption>
  </figure>
);

/**
 * Fills the empty place in the last row. It has the same three parts as `Cell`, so that it lines
 * up with the photo beside it.
 */
const BlankCell = () => (
  <figure class="blank">
    <header>비고 / 여백</header>
    <div class="photo" />
    <figcaption>&nbsp;</figcaption>
  </figure>
);

/**
 * An uploaded stamp goes before the drawn one, and without a company name there is nothing to
 * draw. Spreading the name splits it by characters and not by UTF-16 units: 'ABCDE' gives 'ABC'
 * above 인.
 */
function Seal({ company, stampData }: SupplierReportInfo) {
  if (stampData) return <img class="seal" src={stampData} alt="직인" />;
  if (!company) return null;
  return (
    <span class="drawn-seal">
      {[...company].slice(0, 3).join('')}
      <br />인
    </span>
  );
}

function Supplier(supplier: SupplierReportInfo) {
  const { company, ceo, bizNo, phone } = supplier;
  // A missing fact is an empty string here and is filtered out below, so no label without a value
  // and no stray separator is printed. Without a company and without facts, the line falls back to
  // '시공업체 확인'.
  const facts = [ceo && `대표: ${ceo}`, bizNo && `사업자번호: ${bizNo}`, phone && `연락처: ${phone}`];
  const known = facts.filter(Boolean).join('  |  ');
  return (
    <div class="supplier">
      <p>
        {company && <b>{company}</b>}
        {company && known && <br />}
        {known || (!company && '시공업체 확인')}
      </p>
      <Seal {...supplier} />
    </div>
  );
}

/**
 * Keeps rows from collapsing, since a background image gives its box no height. Three photos in
 * two columns make two rows, so at least 124 mm.
 */
const LEAST_ROW_MM = 62;

interface SheetProps {
  report: PhotoReport;
  supplier: SupplierReportInfo;
  page: number;
}

/**
 * One page of the report. It gets the whole report and cuts out its own share, so numbers and page
 * totals agree between the sheets.
 */
function Sheet({ report, supplier, page }: SheetProps) {
  const { perPage, columns } = LAYOUTS[report.layout];
  const pages = pageCount(report.prPhotos.length, report.layout);
  // `page` counts from 0. With four photos a page, page 1 starts at position 4 and its first photo
  // is number 5. The slice may come out shorter on the last page. An odd count in two columns gets
  // a blank cell; in one column the remainder is always 0, so none is added.
  const first = page * perPage;
  const photos = report.prPhotos.slice(first, first + perPage);
  return (
    <A4Sheet class="photo-sheet">
      <header class="heading">
        <h1>{report.docTitle}</h1>
        <span>
          Page {page + 1} / {pages}
        </span>
      </header>
      <table class="job">
        <tbody>
          <tr>
            <th>발주처 (수신)</th>
            <td>{report.client}</td>
            <th>시공(준공)일자</th>
            <td class="day">{report.date}</td>
          </tr>
          <tr>
            <th>공사명 (건명)</th>
            <td colSpan={3}>
              <b>{report.project}</b>
            </td>
          </tr>
          <tr>
            <th>시공 장소</th>
            <td colSpan={3}>{report.location}</td>
          </tr>
        </tbody>
      </table>
      <div
        class={columns === 1 ? 'photos large' : 'photos'}
        style={{ minHeight: `${Math.ceil(photos.length / columns) * LEAST_ROW_MM}mm` }}
      >
        {photos.map((photo, i) => (
          <Cell key={i} photo={photo} number={first + i + 1} report={report} />
        ))}
        {photos.length % columns === 1 && <BlankCell />}
      </div>
      {page === pages - 1 && report.note && (
        <div class="remark">
          <b>■ 시공 특기사항 및 확인 소견:</b> {report.note}
        </div>
      )}
      <footer>
        <p>위와 같이 현장 시공(작업)이 이상 없이 완료되었음을 사진대지로 제출·보고합니다.</p>
        <Supplier {...supplier} />
      </footer>
    </A4Sheet>
  );
}

/**
 * Fills the gaps for paper only: it returns a copy, and the fields in the draft stay empty. Fields
 * of nothing but spaces count as empty too.
 */
const withDefaults = (report: PhotoReport): PhotoReport => ({
  ...report,
  client: report.client.trim() || '-',
  project: report.project.trim() || '간판 및 사인물 제작·시공',
  date: report.date || today(),
  location: report.location.trim() || '-',
  note: report.note.trim(),
});

function photoReportHtml(filled: PhotoReport, supplier: SupplierReportInfo): string {
  const report = withDefaults(filled);
  // `pageCount` never goes below 1, and the sheets work out their total with the same function, so
  // the remark lands on exactly one page.
  const pages = Array.from({ length: pageCount(report.prPhotos.length, report.layout) }, (_, page) => page);
  return documentHtml(
    pages.map((page) => <Sheet key={page} {...{ report, supplier, page }} />),
    { title: `${report.docTitle} - ${report.project}`, css },
  );
}

const Controls = ({ docTitle, prPhotos, layout }: PhotoReport) => (
  <div class="viewer-topbar">
    <span class="viewer-topbar-title">
      📸 {docTitle} · 총 {prPhotos.length}장 ({pageCount(prPhotos.length, layout)}페이지)
    </span>
    <span class="viewer-controls">
      <Button variant="primary" onClick={printShownDocument}>
        🖨️ 인쇄 / PDF 저장
      </Button>
      <Button onClick={() => closeInAppPrintableViewer()}>닫기</Button>
    </span>
  </div>
);

/** A photo that lies in the cloud may be out of reach, and would leave an empty box on paper. */
async function warnOfEmptyBoxes({ prPhotos }: PhotoReport): Promise<void> {
  // The photos are checked at the same time, yet the results keep their order. Each gives a list
  // of one label or none, which `flat` joins: if only the second is out of reach, `[[], ['#2 시공
  // 완료']]` becomes `['#2 시공 완료']`. A data URL carries its picture along and isn't read.
  const missing = await Promise.all(
    prPhotos.map(async ({ src, stage }, i) =>
      isWebAddress(src) && !(await readCardPicture(src)) ? [`#${i + 1} ${stage}`] : [],
    ),
  );
  warnOfMissing(missing.flat());
}

/**
 * The very array of photos that was printed last, compared by identity. That works because changes
 * to photos put a new array into the draft instead of altering the old one.
 */
const printed = observable<unknown>(undefined);
/**
 * Photos that came from a job and were left as they are don't count, since the job still has them.
 */
const hasOwnPhotos = () =>
  reportDraft.get().prPhotos.length > 0 && reportDraft.originOf('prPhotos') === 'user';
// Both are kept under one name, so that a report that was printed still counts as printed after a
// reload.
holds([reportDraft.keep, printed.keep], {
  storedAs: 'photo-report',
  name: '사진대지',
  // Only the photos decide this. A changed caption or order makes the report unsaved again after
  // printing, but a changed remark or place doesn't.
  isUnsaved: () => hasOwnPhotos() && reportDraft.get().prPhotos !== printed.get(),
  isOfUse: hasOwnPhotos,
});

/** "Before" and "after" are printed only when somebody has said so. False when the user doesn't go on. */
async function hasSureStages(): Promise<boolean> {
  const { prPhotos } = reportDraft.get();
  const guessed = prPhotos.filter(({ isStageGuessed }) => isStageGuessed).length;
  if (!guessed) return true;
  const answer = await askWhichWay({
    title: '사진 구분 확인',
    text: `사진 ${guessed}장의 '시공 전 · 시공 완료' 구분은 올린 순서대로 매겨졌습니다. 사진 내용과 맞나요?`,
    choices: { unsorted: '구분 없이 출력', right: '맞습니다' },
  });
  // Nothing was changed so far, so the stages stay marked as guesses and the next attempt to print
  // asks again.
  if (!answer) return false;
  // Reads the draft anew, because it may have changed while the question was open. With
  // 'unsorted', guessed stages become '현장 사진' and those that somebody chose stay. Either answer
  // clears the mark.
  const sorted = reportDraft.get().prPhotos.map((photo) => ({
    ...photo,
    stage: photo.isStageGuessed && answer === 'unsorted' ? UNSORTED : photo.stage,
    isStageGuessed: false,
  }));
  // Hands on the present origin. Without it the photos of a job would become the user's own, count
  // as unsaved work and raise a question before another job replaces them.
  reportDraft.set({ prPhotos: sorted }, reportDraft.originOf('prPhotos'));
  return true;
}

export const generatePhotoReportPrintable = command('generatePhotoReportPrintable', async () => {
  if (!reportDraft.get().prPhotos.length)
    return showToast('먼저 시공 사진을 1장 이상 추가해 주세요!', 'warn');
  if (!(await hasSureStages())) return;
  // Must be read after the question, which may have put a new array into the draft. With the
  // earlier one, `printed` would never equal the draft, and the report would stay unsaved.
  const report = reportDraft.get();
  printed.set(report.prPhotos);
  // Two customers may have the same job done, and each gets a file of their own.
  const name = [report.docTitle, report.client.trim(), withDefaults(report).project]
    .filter(Boolean)
    .join('_');
  // The name of the file leaves out an empty customer instead of taking the '-' that stands on
  // paper, but it does use the default for an empty project.
  openInAppPrintableViewer(photoReportHtml(report, getSupplierInfoForReport()), name, {
    onLoad: (doc) => renderDocumentControls(doc, <Controls {...report} />),
  });
  // Not awaited, so the paper opens at once and a warning about photos out of reach may follow
  // later.
  void warnOfEmptyBoxes(report);
});
