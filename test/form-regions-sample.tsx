/** The calendar and its quotes, with a feature that adds to their forms. */
import '../src/theme.css';
import '../src/base.css';
import { withItemField } from '../src/books/quotes/rows';
import { calendar } from '../src/calendar';
import { eventDraft } from '../src/calendar/event-modal/draft';
import { people } from '../src/people';
import { quotes } from '../src/quotes';
import type { Regions } from '../src/shell/feature';
import { startApp } from '../src/shell/start-app';
import type { QuoteEditor } from '../src/smartinput/lists/quote-editor';
import { Button, Select, useObservable } from '../src/ui';
import { workspaces } from '../src/workspaces';

/**
 * The button shows only on a row that has a name; applying the price replaces that one row in a
 * copy, since `with` leaves the list it is called on unchanged.
 */
function PriceGuide({ editor, index, item }: Regions['quote-item']) {
  // The list is read at the click, not at the last render, so the other rows keep what has been
  // typed into them since.
  const apply = () =>
    editor.patch({ items: editor.get().items.with(index, withItemField(item, 'unitPrice', 120_000)) });
  return item.name ? <Button onClick={apply}>{`${item.name} 참고단가`}</Button> : null;
}

/**
 * Rows priced 1000 and 120000 read as `1000,120000` after the client, and the line follows each
 * change of the draft.
 */
function Summary({ editor }: { editor: QuoteEditor }) {
  const { client, items } = useObservable(editor);
  return <p class="summary">{`${client} ${items.map(({ unitPrice }) => unitPrice).join()}`}</p>;
}

/**
 * The observed value is dropped: the call is there to redraw the select, which gets its own value
 * through `bind`.
 */
function TrackSelect() {
  useObservable(eventDraft);
  return <Select id="evt-permit-as-track" options={['', 'as_1y']} {...eventDraft.bind('permitAsTrack')} />;
}

void startApp([
  workspaces,
  people,
  calendar,
  quotes,
  {
    name: 'sample',
    regions: { 'quote-item': PriceGuide, 'quote-help': Summary, 'event-details': TrackSelect },
  },
]);
