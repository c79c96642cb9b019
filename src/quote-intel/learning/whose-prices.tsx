/*
 * Draws a notice that lists the files whose prices nobody has assigned yet, with two buttons for
 * each and, from two files on, a pair for all at once. A click hands the files and the answer to
 * sayWhosePrices, which publishes anew; that redraws the notice without them, and it vanishes with
 * the last one.
 */
import { formatWon } from '../../core/values/money';
import { Notice, SmallButton, Toolbar, useObservable } from '../../ui';
import { published } from '../database/published';
import type { DocType } from '../readers/extraction';
import { sayWhosePrices, type UndecidedFile, undecidedFiles } from './undecided';

const ANSWERS: readonly [DocType, string][] = [
  ['customer_quote', '고객에게 받는 단가'],
  ['subcontract_quote', '거래처에 주는 원가'],
];

const Answers = ({ files, prefix = '' }: { files: readonly UndecidedFile[]; prefix?: string }) => (
  // Side by side also where they have a line of their own, on a phone.
  <Toolbar>
    {ANSWERS.map(([docType, label]) => (
      <SmallButton key={docType} onClick={() => sayWhosePrices(files, docType)}>
        {prefix + label}
      </SmallButton>
    ))}
  </Toolbar>
);

/**
 * Helps the user to recognise the file: with three items it shows the name and price of the first,
 * then 외 2개. A quote without items gives an empty text.
 */
function contentOf({ quote: { items } }: UndecidedFile): string {
  const [first] = items;
  const others = items.length > 1 ? ` 외 ${items.length - 1}개` : '';
  return first ? `${first.name} ${formatWon(first.unit_price)}${others}` : '';
}

/** Asked once for each file: its next version has the same answer. */
export function WhosePrices() {
  // The list isn't held in the component; this subscription is what makes it read undecidedFiles
  // again after a change.
  useObservable(published);
  const files = undecidedFiles();
  if (!files.length) return null;
  return (
    <Notice tone="warn" class="left-out-rows">
      <header>
        <b>{`누구의 단가인지 적혀 있지 않은 파일 ${files.length}개`}</b>
        {files.length > 1 && <Answers files={files} prefix="모두 " />}
      </header>
      <ul>
        {files.map((file) => (
          <li key={file.hash}>
            <span>{`${file.quote.file_name} · ${contentOf(file)}`}</span>
            <Answers files={[file]} />
          </li>
        ))}
      </ul>
    </Notice>
  );
}
