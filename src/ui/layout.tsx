/** What screens are laid out with, so that the same things have the same distances everywhere. */
import './layout.css';
import type { ComponentChildren, HTMLAttributes, TargetedEvent } from 'preact';
import { cx, type Tone, toneClass } from './classes';
import { usePhoneLayout } from './hooks';
import { EmojiIcon, quietEmoji } from './quiet-emoji';

interface BoxProps<E extends HTMLElement = HTMLDivElement>
  extends Omit<HTMLAttributes<E>, 'class' | 'title'> {
  class?: string;
}

/** Children under each other. `grow` takes the height that is left, for a table inside. */
export const Stack = ({ gap, grow, ...props }: BoxProps & { gap?: 1 | 2 | 3 | 4; grow?: boolean }) => (
  <div {...props} class={cx('stack', gap && `gap-${gap}`, grow && 'grow', props.class)} />
);

/** Controls in a line that wraps. What follows a `Spacer` stands at the right. */
export const Toolbar = (props: BoxProps) => <div {...props} class={cx('toolbar-row', props.class)} />;

export const Spacer = () => <span class="spacer" />;

/** Fields in equal columns; on a phone at most two. */
export const FormGrid = ({ columns = 2, ...props }: BoxProps & { columns?: 1 | 2 | 3 | 4 | 5 | 6 }) => (
  <div
    {...props}
    class={cx('form-grid', props.class)}
    data-columns={columns}
    style={{ '--columns': columns }}
  />
);

/** Panels side by side (`template` as in `grid-template-columns`); under each other in a narrow window. */
export const Columns = ({
  template = '1fr 1fr',
  grow,
  ...props
}: BoxProps & { template?: string; grow?: boolean }) => (
  <div {...props} class={cx('columns', grow && 'grow', props.class)} style={{ '--template': template }} />
);

interface SectionProps extends BoxProps<HTMLElement> {
  title?: ComponentChildren;
  hint?: ComponentChildren;
  /** At the right end of the heading. */
  actions?: ComponentChildren;
  grow?: boolean;
}

/** A group under a heading, without a frame. */
export const Section = ({ title, hint, actions, grow, children, ...props }: SectionProps) => (
  <section {...props} class={cx('section', grow && 'grow', props.class)}>
    {(title || actions) && (
      <header class="section-head">
        <div>
          <h3>{quietEmoji(title)}</h3>
          {hint && <p class="hint">{hint}</p>}
        </div>
        {actions && <Toolbar>{actions}</Toolbar>}
      </header>
    )}
    {children}
  </section>
);

/** A section in a frame. Don't nest them. */
export const Card = (props: SectionProps) => <Section {...props} class={cx('section-card', props.class)} />;

interface DisclosureProps {
  id?: string;
  title: ComponentChildren;
  /** What it holds, so that nobody must open it to see that. */
  summary?: ComponentChildren;
  /** Opens it whenever this turns true; the user can still fold it. */
  open?: boolean;
  onToggle?: (event: TargetedEvent<HTMLDetailsElement>) => void;
  class?: string;
  children: ComponentChildren;
}

/** The rarely needed part of a form, folded away. */
export const Disclosure = ({ title, summary, children, ...props }: DisclosureProps) => (
  <details {...props} class={cx('disclosure', props.class)}>
    <summary>
      <span>{quietEmoji(title)}</span>
      {summary && <span class="disclosure-summary">{quietEmoji(summary)}</span>}
    </summary>
    <Stack>{children}</Stack>
  </details>
);

/** Filters or a form that a phone has no room to show all the time. */
export const FoldedOnPhone = (props: DisclosureProps) =>
  usePhoneLayout() ? <Disclosure {...props} /> : props.children;

type TonedProps<E extends HTMLElement> = BoxProps<E> & { tone?: Tone | false; title?: string };

export const Badge = ({ tone, children, ...props }: TonedProps<HTMLSpanElement>) => (
  <span {...props} class={cx('badge', toneClass(tone), props.class)}>
    {quietEmoji(children)}
  </span>
);

/** A tinted line of explanation or warning. */
export const Notice = ({ tone = 'info', children, ...props }: TonedProps<HTMLDivElement>) => (
  <div {...props} class={cx('notice', toneClass(tone), props.class)}>
    {quietEmoji(children)}
  </div>
);

export const Hint = ({ children, ...props }: BoxProps<HTMLParagraphElement>) => (
  <p {...props} class={cx('hint', props.class)}>
    {quietEmoji(children)}
  </p>
);

/** On a phone some rows scroll sideways, which the keyboard must reach. */
export const KpiRow = (props: BoxProps) => (
  <div {...props} class={cx('kpi-row', props.class)} tabIndex={usePhoneLayout() ? 0 : undefined} />
);

interface KpiProps {
  /** The id of the figure. */
  id?: string;
  tileId?: string;
  noteId?: string;
  label: ComponentChildren;
  value: ComponentChildren;
  note?: ComponentChildren;
  tone?: Tone | false;
  title?: string;
  /** Makes the tile a button, such as a filter. */
  onClick?: () => void;
  active?: boolean;
}

export function Kpi({ id, tileId, noteId, label, value, note, tone, title, onClick, active }: KpiProps) {
  const content = (
    <>
      <span class="kpi-label">{quietEmoji(label)}</span>
      <strong id={id} class={cx('kpi-value', toneClass(tone))}>
        {value}
      </strong>
      {note && (
        <span id={noteId} class="kpi-note">
          {quietEmoji(note)}
        </span>
      )}
    </>
  );
  return onClick ? (
    <button id={tileId} class="kpi" title={title} aria-pressed={active} onClick={onClick}>
      {content}
    </button>
  ) : (
    <div id={tileId} class="kpi" title={title}>
      {content}
    </div>
  );
}

interface EmptyStateProps extends BoxProps {
  icon?: string;
  /** The button that would fill the list. */
  action?: ComponentChildren;
}

export const EmptyState = ({ icon, action, children, ...props }: EmptyStateProps) => (
  <div {...props} class={cx('empty-state', props.class)}>
    {icon && (
      <span class="empty-state-icon">
        <EmojiIcon emoji={icon} />
      </span>
    )}
    <div>{children}</div>
    {action}
  </div>
);

export const Loading = ({ children = '불러오는 중...' }: { children?: ComponentChildren }) => (
  <div class="empty-state" role="status">
    <span class="spinner" />
    {children}
  </div>
);
