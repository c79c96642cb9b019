/*
 * Brings bills and prices into the studio: one half learns prices from workbooks and can open them
 * as bills, the other keeps the vault of saved bills. Each way of replacing the open bill first
 * asks `mayReplaceProject`, then hands a project of its own to `openProject`. Learned prices go
 * straight into `studio.masterDb` and are stored once after the last file, while vault changes go
 * through `changeVault`, which reads the stored list afresh. A problem is reported as text, and an
 * empty text means success.
 */
import { useRef, useState } from 'preact/hooks';
import { formatDateYMD } from '../../core/values/dates';
import { KEPT_HERE } from '../../ui/kept-here';
import { Icon } from '../../ui/quiet-emoji';
import { computeProject } from '../model/engine';
import { fmt, won } from '../model/numbers';
import { clone, DEFAULT_TITLE, isKept, projectTitle } from '../model/projects';
import { holdSavedPrices, isAtSavedPrices } from '../model/saved-prices';
import { newProject, openedWorkspace, saveLearnedPrices } from '../model/storage';
import type { BoqProject } from '../model/types';
import { page, toast } from '../page';
import { learnFromWorkbook, readWorkbook } from '../workbook/import';
import { askText, confirm } from './dialogs';
import { Button, Check, RemoveButton } from './fields';
import { changeVault, noteRemoval, openBlankProject, openProject, renderStudioBody, studio } from './studio';

/**
 * Asks only when `isKept` finds that the bill would be lost; otherwise the answer is yes without a
 * dialog.
 */
async function mayReplaceProject(): Promise<boolean> {
  const { activeProject: project, savedProjects, openedAs } = studio;
  return (
    isKept(project, savedProjects, openedAs) ||
    confirm(
      `작성 중인 [${projectTitle(project)}] 내역서가 보관함에 저장되어 있지 않아, 다른 내역서를 열면 사라집니다. 그래도 열까요?`,
    )
  );
}

/** Reading waits for the disk. Nothing is learned when another firm has opened the studio meanwhile. */
async function importZodazXlsxFile(file: File, alsoLoadAsProject: boolean, report: (rows: number) => void) {
  // A copy is needed because the imported `openedWorkspace` is a live binding, which can change
  // during the wait below.
  const workspace = openedWorkspace;
  const content = await readWorkbook(file, alsoLoadAsProject, report);
  if (workspace !== openedWorkspace) return undefined;
  // Learning changes the master database in memory only. Storing it is left to `learnFrom`, which
  // does so once for the whole batch.
  const { project, ...added } = learnFromWorkbook(studio.masterDb, content, file.name);
  if (project) {
    openProject(project);
    // The bill is open by now either way; the contradiction only turns the success message into a
    // warning. A sheet that prints 1,000,000 over items adding up to 990,000 gets the warning with
    // both sums.
    const { contradiction: sums } = content;
    if (sums)
      toast(
        `⚠️ [${projectTitle(project)}] 내역서를 열었지만, 시트에 적힌 합계 ${won(sums.printed)}과 품목을 더한 ${won(sums.read)}이 다릅니다. 수량과 단가를 확인해 주세요.`,
        'warn',
      );
    else toast(`📂 [${projectTitle(project)}] 내역서를 엑셀에서 열었습니다.`, 'success');
  } else if (alsoLoadAsProject) {
    toast(`⚠️ ${file.name}에 [공종별내역서] 시트의 공종이 없어 내역서로 열지 못했습니다.`, 'warn');
  }
  return added;
}

async function learnFrom(files: File[], isOpened: boolean, report: (text: string) => void) {
  // Asked once, before the first file, and only if bills are to be opened; the answer covers the
  // whole batch.
  if (isOpened && !(await mayReplaceProject())) return;
  let [read, materials, unitCosts] = [0, 0, 0];
  const unread: string[] = [];
  for (const file of files) {
    report(`⏳ [${file.name}] 분석 및 학습 중...`);
    try {
      const added = await importZodazXlsxFile(file, isOpened, (rows) =>
        report(`⏳ [${file.name}] ${fmt(rows)}행 읽는 중...`),
      );
      if (!added) return;
      read++;
      materials += added.addedMat;
      unitCosts += added.addedUc;
    } catch (error) {
      // A file that fails is noted and the loop goes on, so one broken workbook among three still
      // leaves the prices of the other two to be saved.
      unread.push(`${file.name} 읽기 오류: ${error instanceof Error ? error.message : error}`);
    }
  }
  // Also enables the choose button again, which is disabled while the log has text.
  report('');
  if (unread.length) toast(`❌ ${unread.join(' · ')}`, 'error');
  // With no file read there is nothing to store, and the empty text keeps the failure message
  // below from appearing.
  const problem = read ? await saveLearnedPrices(studio.masterDb) : '';
  if (problem) {
    toast(
      `⚠️ 학습한 단가를 저장하지 못했습니다. ${problem} 창을 닫기 전까지는 그대로 쓸 수 있습니다.`,
      'error',
    );
  } else if (read && !materials && !unitCosts) {
    toast(`엑셀 ${read}개를 읽었지만 새로 배울 단가가 없습니다. (신규 자재 +0건, 신규 일위대가 +0건)`);
  } else if (read) {
    toast(
      `✅ 엑셀 ${read}개 학습 완료! 신규 자재 +${materials}건, 신규 일위대가 +${unitCosts}건 추가됨!`,
      'success',
    );
  }
  renderStudioBody();
}

function Learning() {
  const { masterDb, ppsCachedItems } = studio;
  const chooser = useRef<HTMLInputElement>(null);
  const [isOpened, setOpened] = useState(false);
  const [log, setLog] = useState('');
  return (
    <section class="nb-panel nb-main-panel">
      <h3>
        <Icon emoji="📥" /> 과거 누브라 관급 엑셀(.xlsx) 일괄 자동 학습
      </h3>
      <p>
        누브라에서 기존에 작업하신 관급/리모델링 .xlsx 파일을 여러 개 선택해 올리시면,
        <br />
        파일 안의 단가대비표 + 일위대가목록이 자동으로 마스터 DB에 누적 학습되어 초성 검색에서 바로 뜹니다!
      </p>
      <div class="nb-row">
        <Button disabled={log !== ''} onClick={() => chooser.current!.click()}>
          📂 엑셀(.xlsx) 선택해 단가 DB 학습
        </Button>
        <Check value={isOpened} onChange={setOpened}>
          불러온 엑셀을 현재 내역서로 바로 열기
        </Check>
        <input
          ref={chooser}
          id="nb-xlsx-files"
          type="file"
          hidden
          multiple
          accept=".xlsx"
          onChange={({ currentTarget }) => {
            // Copied into an array first, since clearing the input also empties its file list.
            const files = [...(currentTarget.files ?? [])];
            // So that the same file can be chosen again.
            currentTarget.value = '';
            if (files.length) void learnFrom(files, isOpened, setLog);
          }}
        />
      </div>
      <p role="status">{log}</p>
      <p class="nb-notice">
        현재 누브라 마스터 DB: 단가대비표 <b>{masterDb.materials.length}</b>건 · 일위대가{' '}
        <b>{masterDb.unitCosts.length}</b>건 · 조달청 캐시 <b>{ppsCachedItems.length}</b>건
        <br />
        학습된 파일: {(masterDb.sources ?? []).join(', ')}
      </p>
    </section>
  );
}

/** A copy that keeps the prices of the day on which it was saved. */
function reopened(saved: BoqProject): BoqProject {
  // `holdSavedPrices` gets the copy, and later edits change the open project in place, so neither
  // is done on the vault's own record.
  const project = clone(saved);
  holdSavedPrices(studio.masterDb, project);
  return project;
}

async function openSaved(saved: BoqProject) {
  if (!(await mayReplaceProject())) return;
  // The prices are held before `openProject`, which notes what is written in the bill at that
  // moment as `openedAs`; `mayReplaceProject` later passes that on to `isKept`.
  const project = reopened(saved);
  openProject(project, 'boq');
  toast(
    `📂 [${projectTitle(project)}] 내역서를 ${isAtSavedPrices(project) ? '저장 당시 단가로 ' : ''}불러왔습니다!`,
    'success',
  );
}

async function removeSaved(project: BoqProject) {
  // Remembered for putting the bill back where it was. If the list has become shorter by then,
  // `toSpliced` adds it at the end: position 5 in a list of 3 makes it the fourth.
  const at = studio.savedProjects.indexOf(project);
  // Compares ids, not objects, because `changeVault` hands over a list that was just loaded.
  const isOther = ({ id }: BoqProject) => id !== project.id;
  const problem = await changeVault((projects) => projects.filter(isOther));
  if (problem) return toast(`내역서를 삭제하지 못했습니다. ${problem}`, 'error');
  const putBack = async () => {
    // It may have been saved again meanwhile.
    const problem = await changeVault((projects) =>
      projects.every(isOther) ? projects.toSpliced(at, 0, project) : projects,
    );
    if (problem) toast(`내역서를 되돌리지 못했습니다. ${problem}`, 'error');
  };
  // Offered only after the vault was written. Without a `from`, the offer doesn't lapse when
  // another bill is opened.
  noteRemoval({ name: projectTitle(project), putBack });
}

/**
 * Keyed by the record object, so an entry can go when its record is no longer in use.
 */
const contractPrices = new WeakMap<BoqProject, number>();

/** A restored backup lays the bill that was open into the vault, where nobody has computed it. */
function contractPriceOf(saved: BoqProject): number {
  // `??` lets a price of 0 count as known; only a missing one leads to a computation.
  const known = saved.computedSummary?.contractPrice ?? contractPrices.get(saved);
  if (known !== undefined) return known;
  const { contractPrice } = computeProject(studio.masterDb, reopened(saved));
  contractPrices.set(saved, contractPrice);
  return contractPrice;
}

async function startBlank() {
  if (!(await mayReplaceProject())) return;
  const title = await askText('새 공사명을 입력하세요:', DEFAULT_TITLE);
  // `null` ends without a change, while an empty title is accepted and passed on.
  if (title !== null) openBlankProject(title.trim(), 'boq');
}

async function restoreSample() {
  const sample = page.__ZODAZ_SEED_DB__?.sampleProject;
  // Without a sample it stops before the question is asked.
  if (!sample || !(await mayReplaceProject())) return;
  const { title, client, sections, rates } = clone(sample);
  // Four fields come from the sample and the rest from `newProject`. The sample is cloned so that
  // editing the bill leaves the seed data as it was.
  openProject({ ...newProject(title), client, sections, rates });
  toast('📂 어린이집 리모델링 샘플 내역서를 불러왔습니다!', 'success');
}

function Vault() {
  const { savedProjects: projects } = studio;
  return (
    <section class="nb-panel nb-main-panel">
      <header>
        <h3>
          <Icon emoji="💾" /> 누브라 내역서 프로젝트 보관함 ({projects.length}건)
        </h3>
        <small>{KEPT_HERE}</small>
        <span class="nb-spacer" />
        <Button onClick={startBlank}>📄 새 빈 내역서</Button>
        {page.__ZODAZ_SEED_DB__ && <Button onClick={restoreSample}>📂 어린이집 샘플 복원</Button>}
      </header>
      <div class="nb-vault">
        {projects.map((project) => (
          <div key={project.id} class="nb-vault-row">
            <div>
              <b>{projectTitle(project)}</b>
              <small>
                {[
                  project.client,
                  `순공사비 ${won(contractPriceOf(project))}`,
                  project.savedAt && formatDateYMD(project.savedAt),
                ]
                  .filter(Boolean)
                  .join(' · ')}
              </small>
            </div>
            <Button onClick={() => openSaved(project)}>불러오기</Button>
            <RemoveButton onRemove={() => removeSaved(project)}>삭제</RemoveButton>
          </div>
        ))}
        {projects.length === 0 && (
          <p class="nb-empty">상단 [💾 보관함 저장] 버튼을 누르면 작성 중인 내역서가 여기에 보관됩니다.</p>
        )}
      </div>
    </section>
  );
}

export const VaultTab = () => (
  <div class="nb-columns">
    <Learning />
    <Vault />
  </div>
);
