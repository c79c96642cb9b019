import { useEffect, useRef } from 'preact/hooks';
import { onPartyRenamed, renamedTitle } from '../../books/party/rename';
import type { Whose } from '../../books/party/whose';
import { takeAppointment } from '../../books/titles/appointment';
import type { MoneyOption } from '../../books/titles/money';
import { mattersIn } from '../../books/titles/several-matters';
import { titleWithSpaces } from '../../books/titles/smart-title';
import { offeredClients } from '../../books/titles/title-client';
import { kindsInLine, workItemsChanged } from '../../books/work-items';
import { holds } from '../../core/user/desk';
import { hasFinancePermission } from '../../core/user/rights';
import { spokenDay } from '../../core/values/dates';
import { isTooLong } from '../../korean/read-once';
import { asTyped } from '../../korean/spacing';
import { WhoseChoice } from '../../smartinput/lists/whose-choice';
import {
  Button,
  cx,
  isPhoneLayout,
  observable,
  SmallButton,
  TextInput,
  useEmitter,
  useObservable,
} from '../../ui';
import { MoneyChoice, saidOption } from '../automatics/money-choice';
import { lessOwed, SAYS_TOO_LONG } from '../automatics/notices';
import { dependsOnName } from '../automatics/open-money';
import { WaysToOweLess } from '../automatics/title-banner';
import {
  answersInLine,
  categoryOf,
  describeQuickEvent,
  isSameMoney,
  openMoneyIn,
  openNameIn,
  type QuickCategory,
  questionOnName,
  quickEvent,
  saveMobileQuickEvent,
} from './quick-add';

const INPUT = 'm-quick-evt-input';

/** Outlives the sheet: half a title is still there after a look at the month. A chosen category is for one job. */
export const quickLine = observable<{
  text: string;
  category?: QuickCategory | undefined;
  /** What the user has said of the line's money; null when it isn't to be written down. */
  money?: MoneyOption | null | undefined;
}>({ text: '' });
holds([quickLine.keep], {
  storedAs: 'quick-line',
  name: '빠른 일정 입력',
  isUnsaved: () => quickLine.get().text.trim() !== '',
});
onPartyRenamed((former, name) => quickLine.patch({ text: renamedTitle(quickLine.get().text, former, name) }));

/** What was chosen holds as long as the line can mean it. */
function chosenMoney({ text, category, money } = quickLine.get()): MoneyOption | null | undefined {
  if (money === null) return null;
  const options = openMoneyIn(text, category);
  return money ? options.find((option) => isSameMoney(option, money)) : saidOption(text, options);
}

/** "정우 100 대박 20 입금": one after the other, each read and saved by itself, and "금욜에준대" read with its space. */
function firstMatter(text: string): { now: string; next: string } {
  if (isTooLong(text)) return { now: text, next: '' };
  const [now = '', ...others] = mattersIn(titleWithSpaces(text));
  return { now, next: asTyped(others.join(', '), text) };
}
const joined = (now: string, next: string) => (next ? `${now}, ${next}` : now);

let isSaving = false;

async function save() {
  const line = quickLine.get();
  const { now: text, next } = firstMatter(line.text);
  // A double tap: the first one has taken the text.
  if (isSaving && !text.trim()) return;
  isSaving = true;
  const input = document.getElementById(INPUT)!;
  // Emptied before the wait, so that a second tap adds nothing.
  quickLine.set({ text: '' });
  if (text.trim() && isPhoneLayout()) input.blur();
  else input.focus();
  const isSaved = await saveLine({ ...line, text }, line.text).finally(() => {
    isSaving = false;
  });
  if (!quickLine.get().text) quickLine.set(isSaved ? { text: next } : line);
}

/**
 * "1203호 싱크대 200만 받음" pays what is owed, or new work: whose home it is, tells which. Where it leaves that open, the line asks.
 */
async function saveLine(line: ReturnType<typeof quickLine.get>, typed: string): Promise<boolean> {
  const { text, category } = line;
  const askName = questionOnName(text.trim(), category, chosenMoney(line));
  if (askName && !(await askName())) return false;
  const money = chosenMoney(line);
  const isOpen = askName && money === undefined && openMoneyIn(text, category).length > 0;
  return !isOpen && saveMobileQuickEvent(text, category, money, typed);
}

function Categories({ marked }: { marked: string }) {
  useEmitter(workItemsChanged);
  const row = useRef<HTMLDivElement>(null);
  // The row is wider than a phone, and the mark says how the job will be saved.
  useEffect(() => {
    row.current?.querySelector('.active')?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [marked]);
  return (
    <div id="m-quick-cat-circles" ref={row}>
      {kindsInLine().map(({ name, color }) => (
        <button
          key={name}
          class={cx('m-cat-circle', name === marked && 'active')}
          style={{ '--event': color }}
          aria-pressed={name === marked}
          onClick={() => quickLine.patch({ category: { name, color } })}
        >
          {name}
        </button>
      ))}
    </div>
  );
}

/** Whose the line's name is, and which day it means, where that is open. */
function NameAndDay({ text, next, open }: { text: string; next: string; open: Whose | undefined }) {
  const { otherwise } = takeAppointment(text);
  const write = (text: string) =>
    quickLine.patch({ text: joined(asTyped(text, quickLine.get().text), next) });
  const choose = (party: string) => {
    answersInLine.answer(open!, party);
    write(text);
  };
  return (
    <>
      {open && (
        <WhoseChoice
          id="m-quick-whose"
          whose={open}
          chosen={answersInLine.answerTo(open)}
          onChoose={choose}
        />
      )}
      {(open ? [] : offeredClients(text)).map(({ name, text }) => (
        <SmallButton key={name} class="m-quick-client" onClick={() => write(text)}>
          🏢 거래처: {name}
        </SmallButton>
      ))}
      {otherwise && (
        <SmallButton class="m-quick-day" onClick={() => write(otherwise.title)}>
          ⏰ {spokenDay(otherwise.day)}이면
        </SmallButton>
      )}
    </>
  );
}

/** "한길시트 시트지 2롤 반품 12만": the voucher books it, and nothing is left to be noted. */
function LessOwedInLine({ text, next }: { text: string; next: string }) {
  const { client_name: party, title, start_date: startDate } = quickEvent(text);
  const less = hasFinancePermission() && lessOwed(title, party ?? '');
  return less ? (
    <WaysToOweLess
      id="m-quick-less-owed"
      told={{ title, party: party ?? '', startDate }}
      less={less}
      whenSaved={() => quickLine.set({ text: next })}
    />
  ) : null;
}

/** The line for a new job on the selected day. */
export function QuickLine() {
  const { text: line, category, money: pressed } = useObservable(quickLine);
  const { now: text, next } = firstMatter(isTooLong(line) ? '' : line);
  const options = openMoneyIn(text, category);
  const money = chosenMoney({ text, category, money: pressed });
  const read = isTooLong(line) ? SAYS_TOO_LONG : describeQuickEvent(text, category, money ?? undefined);
  const open = openNameIn(text, category);
  const isNameOpen = open && !answersInLine.answerTo(open) && dependsOnName(options);
  return (
    <div class="quick-add">
      <Categories marked={categoryOf(text, category).name} />
      {(read || next) && (
        <p id="m-quick-read" aria-live="polite">
          {next && `👥 먼저 "${text}"만 저장하고, 나머지는 다음에 이어집니다. `}
          {read}
        </p>
      )}
      <NameAndDay text={text} next={next} open={open} />
      {options[0] && !isNameOpen && (
        <MoneyChoice
          id="m-quick-money"
          options={options}
          chosen={money}
          onChoose={(option) => quickLine.patch({ money: option ?? null })}
        />
      )}
      {!options[0] && text.trim() && <LessOwedInLine text={text} next={next} />}
      <div class="m-row">
        <TextInput
          id={INPUT}
          aria-label="새 일정 제목"
          enterkeyhint="done"
          placeholder="여기에 새 일정 빠른 입력 (예: 오후 2시 전면간판 실측, 시안 컨펌)..."
          value={line}
          onChange={(text) => quickLine.patch({ text, money: (pressed && money) || undefined })}
          onEnter={save}
        />
        <Button id="m-btn-quick-save" variant="primary" onClick={() => void save()}>
          저장
        </Button>
      </div>
    </div>
  );
}

/** The line may not be drawn yet. */
export const focusQuickLine = () => setTimeout(() => document.getElementById(INPUT)?.focus(), 80);
