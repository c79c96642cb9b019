/*
 * Draws the studio's top bar and carries out its commands: naming the project, choosing a theme,
 * starting anew, saving to the vault, exporting the workbook and printing. The handlers take
 * project and master DB from the shared `studio` when they are clicked, not from what was last
 * drawn. Export and print compute the project afresh for themselves, while a save to the vault
 * takes along the result that `studio` already holds. Where a click would cost the user something,
 * the handler awaits `confirm` first, and its outcome is told in a toast.
 */
import { offerDownload } from '../../ui/files/download';
import { Icon } from '../../ui/quiet-emoji';
import { computeProject } from '../model/engine';
import { projectTitle } from '../model/projects';
import { materialsAtSamplePrices, rowsWithoutSource, withPrices } from '../model/saved-prices';
import { displacedBy, saveActiveProject, withProject } from '../model/storage';
import { page, toast } from '../page';
import { type PrintMode, printZodazBoqReport } from '../print/print';
import {
  getSelectedXlsxThemeKey,
  setSelectedXlsxThemeKey,
  themeOf,
  ZODAZ_XLSX_THEMES,
} from '../workbook/themes';
import { buildSheets, workbookFileName, writeWorkbook } from '../workbook/workbook';
import { confirm } from './dialogs';
import { Button, Input, Select } from './fields';
import {
  changeVault,
  getStudioUiTheme,
  openBlankProject,
  renderStudioBody,
  setStudioUiTheme,
  studio,
} from './studio';

/**
 * The theme's key becomes the option's value, so `chooseOutputTheme` gets back exactly what it has
 * to store.
 */
const THEME_OPTIONS = Object.entries(ZODAZ_XLSX_THEMES).map(([value, { name }]) => ({
  value,
  label: `🎨 ${name}`,
}));

/**
 * Three rows A, B and C give "A 외 2건", a single one just "A". The list must not be empty, which
 * both callers check by its first element.
 */
const listed = ([first, ...others]: readonly { name: string }[]) =>
  others.length ? `${first!.name} 외 ${others.length}건` : first!.name;

/**
 * The theme key is read once, so the file and the toast that names the theme can't disagree.
 * Anything thrown while computing, building or writing ends in the one error toast below.
 */
function exportZodazFormulaXlsx() {
  const themeKey = getSelectedXlsxThemeKey();
  try {
    const { masterDb, activeProject: project } = studio;
    const sheets = buildSheets(masterDb, project, computeProject(masterDb, project));
    const file = writeWorkbook(sheets, themeKey);
    offerDownload(workbookFileName(project), file, file.type);
    // Without a seed database on the page, an empty list stands in for its materials.
    const samples = materialsAtSamplePrices(masterDb, project, page.__ZODAZ_SEED_DB__?.materials ?? []);
    const unproven = rowsWithoutSource(masterDb, project);
    // An empty list yields undefined, which the filter drops. The file has been offered by then,
    // so a warning never holds it back.
    const warnings = [
      unproven[0] && `[${listed(unproven)}] 품목은 일위대가·단가대비표에 근거가 없어 단가만 들어 있습니다.`,
      samples[0] &&
        `단가대비표의 [${listed(samples)}] 단가와 조사가격은 예시입니다. 제출하기 전에 실제 단가로 바꿔 주세요.`,
    ].filter(Boolean);
    // One toast for each export: with warnings, their text takes the place of the plain success
    // message.
    if (warnings.length) toast(`📊 7시트 내역서(.xlsx)를 저장했습니다. ⚠️ ${warnings.join(' ')}`, 'warn');
    else
      toast(
        `📊 [${themeOf(themeKey).name}] A4 정식 7시트 내역서(.xlsx) 다운로드 완료! (인쇄 시 자동 A4 가로 맞춤)`,
        'success',
      );
  } catch (error) {
    toast('엑셀 내역서를 만들지 못했습니다. 품목의 수량과 단가를 확인한 뒤 다시 시도해 주세요.', 'error');
    // The toast is for the user. Without this call the caught error would be lost to the window's
    // error handlers.
    reportError(error);
  }
}

const print = (mode: PrintMode) =>
  printZodazBoqReport(mode, studio.activeProject, computeProject(studio.masterDb, studio.activeProject));

/**
 * Asks only when the save would push another project out of the vault, and stops without a trace
 * when the user declines.
 */
async function saveToVault() {
  const displaced = displacedBy(studio.activeProject, studio.savedProjects);
  // A function, because `displaced!` holds only once the condition below has found a displaced
  // project.
  const question = () =>
    `보관함이 가득 찼습니다. 저장하면 [${projectTitle(displaced!)}] 내역서가 보관함에서 삭제됩니다. 저장할까요?`;
  if (displaced && !(await confirm(question()))) return;
  // Read after the answer, so what is saved is the studio's state at that moment and not the one
  // before the question.
  const { masterDb, activeProject, computed } = studio;
  const saved = withPrices(masterDb, activeProject);
  // The callback turns the saved projects into the new list. A result that isn't empty is the
  // reason for a failure, and is shown to the user as it is.
  const problem = await changeVault((projects) => withProject(projects, saved, computed));
  if (problem) toast(`보관함에 저장하지 못했습니다. ${problem}`, 'error');
  else toast(`💾 [${activeProject.title}] 프로젝트가 누브라 내역서 보관함에 저장되었습니다!`, 'success');
}

/**
 * Sections alone don't count as work: a project with three sections and no item in them is
 * replaced without a question.
 */
async function startNew() {
  const hasRows = studio.activeProject.sections.some(({ items }) => items.length > 0);
  const question =
    '현재 작성 중인 내역을 비우고 깨끗한 새 내역서를 시작할까요?\n(필요하면 먼저 [💾 보관함 저장]을 눌러두세요!)';
  if (hasRows && !(await confirm(question))) return;
  openBlankProject();
  toast(
    '🆕 깨끗한 새 내역서로 초기화되었습니다! (일위대가·단가대비표 마스터 DB는 그대로 유지됩니다)',
    'success',
  );
}

/**
 * The key is stored before the redraw, since `Header` reads the selected theme from the store each
 * time it is drawn.
 */
function chooseOutputTheme(key: string) {
  setSelectedXlsxThemeKey(key);
  toast(`🎨 엑셀·PDF 출력 테마가 [${themeOf(key).name}]으로 변경되었습니다!`, 'success');
  renderStudioBody();
}

/**
 * `as const` keeps the first entries as the literal field names, without which `project[field]`
 * below wouldn't pass the type check.
 */
const NAMES = [
  ['title', '공사명', '새 공사명 입력 (예: OO 리모델링)'],
  ['client', '발주처', '발주처 (예: OO시청)'],
] as const;

export function Header({ onClose }: { onClose: () => void }) {
  const { activeProject: project } = studio;
  const isDark = getStudioUiTheme() === 'dark';
  return (
    <header class="nb-header">
      <div class="nb-row nb-titles">
        <h2 id="nb-title">
          <Icon emoji="🏗️" /> 주식회사 누브라 관급·건축 내역서 스튜디오
        </h2>
        {NAMES.map(([field, label, placeholder]) => (
          <Input
            key={field}
            live
            id={`nb-project-${field}`}
            label={label}
            placeholder={placeholder}
            value={project[field] ?? ''}
            onChange={(text) => {
              // Written into the shared project at every keystroke, so a redraw finds the same
              // text there and leaves the field as it is. The save isn't waited for.
              project[field] = text;
              void saveActiveProject(project);
            }}
          />
        ))}
        <Button class="nb-close" onClick={onClose}>
          ✕ 닫기
        </Button>
      </div>
      <div class="nb-row nb-tools">
        <Select
          id="nb-output-theme"
          label="출력 테마"
          title="엑셀(.xlsx) 및 A4 PDF 출력 디자인 테마 선택"
          value={getSelectedXlsxThemeKey()}
          options={THEME_OPTIONS}
          onChange={chooseOutputTheme}
        />
        <Button
          title="스튜디오 화면 밝기 전환 (밝은 화면 / 다크 화면)"
          onClick={() => setStudioUiTheme(isDark ? 'light' : 'dark')}
        >
          {isDark ? '☀️ 밝은 화면' : '🌙 다크 화면'}
        </Button>
        <Button onClick={startNew}>🆕 새 내역서</Button>
        <Button onClick={saveToVault}>💾 보관함 저장</Button>
        <Button look="main" onClick={() => exportZodazFormulaXlsx()}>
          📊 A4 7시트 .xlsx
        </Button>
        <Button onClick={() => print('full')}>🖨️ A4 정식 PDF</Button>
        <Button onClick={() => print('civilian')}>🧾 민간 견적서</Button>
      </div>
    </header>
  );
}
