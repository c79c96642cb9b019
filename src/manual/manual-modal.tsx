/*
 * Shows the manual's cards in a modal, with tabs that narrow them to one. The chosen tab is kept
 * in `topicShown`, outside the component, so a command can set it before the modal is drawn. Cards
 * of other tabs stay in the page and are only hidden, and printing isn't told which tab is chosen.
 */
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { command } from '../core/command';
import {
  Button,
  closeModal,
  cx,
  Modal,
  ModalContent,
  observable,
  quietEmoji,
  SmallButton,
  showModal,
  useObservable,
} from '../ui';
import { availableCards, type Section, TOPICS } from './cards';
import { ItemList } from './items';
import { printUserManualModal } from './print';

const MODAL = 'user-manual-modal';
/**
 * Shares `topicShown` with the topics, so no key of `TOPICS` may be the same.
 */
const ALL = 'all';

const topicShown = observable(ALL);

/**
 * The key isn't checked: an unknown one hides all cards and marks no tab.
 */
const switchManualTab = command('switchManualTab', (key: string) => topicShown.set(key));

export const openUserManualModal = command('openUserManualModal', (key: string = ALL) => {
  // Without a key this goes back to all cards, whichever tab was chosen last.
  switchManualTab(key);
  showModal(MODAL);
});

function Picture({ card: { picture, title } }: { card: Section }) {
  // An update brings new cards, but no new pictures.
  const [isMissing, setMissing] = useState(false);
  if (!picture || isMissing) return null;
  return (
    <img
      src={`../assets/manual-${picture}.webp`}
      alt={`${title} 화면`}
      loading="lazy"
      onError={() => setMissing(true)}
    />
  );
}

function Manual() {
  const shown = useObservable(topicShown);
  const body = useRef<HTMLDivElement>(null);
  // The scrolling element stays the same from tab to tab and would keep its position. A layout
  // effect resets it before the browser paints.
  useLayoutEffect(() => body.current?.scrollTo(0, 0), [shown]);
  const cards = availableCards();
  // Built from the filtered cards, so a card that is left out has no tab either.
  const tabs = [
    [ALL, '📚 전체 한눈에 보기'] as const,
    ...cards.map(({ topic }) => [topic, TOPICS[topic]] as const),
  ];
  return (
    <ModalContent
      title="📘 누브라 AI 비서 전 기능 상세 사용설명서 (v1.0.1 마스터 가이드)"
      actions={<SmallButton onClick={() => printUserManualModal()}>🖨️ 인쇄</SmallButton>}
      footer={<Button onClick={() => closeModal(MODAL)}>닫기</Button>}
    >
      <nav aria-label="설명서 차례">
        {tabs.map(([key, label]) => (
          <button
            key={key}
            class={cx('manual-tab-btn', key === shown && 'active')}
            data-mtab={key}
            aria-pressed={key === shown}
            onClick={() => switchManualTab(key)}
          >
            {quietEmoji(label)}
          </button>
        ))}
      </nav>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, and has nothing else to focus */}
      <div id="user-manual-modal-body" ref={body} tabIndex={0} class={cx(shown === ALL && 'shows-all')}>
        {cards.map((card) => (
          <section
            key={card.topic}
            class={cx('manual-sec-card', shown !== ALL && shown !== card.topic && 'hidden')}
            data-msec={card.topic}
          >
            <h3>{card.title}</h3>
            <ItemList items={card.items} />
            <Picture card={card} />
          </section>
        ))}
      </div>
    </ModalContent>
  );
}

export const ManualModal = () => (
  <Modal id={MODAL} class="manual" size="xl" width="940px" closesUnasked>
    <Manual />
  </Modal>
);
