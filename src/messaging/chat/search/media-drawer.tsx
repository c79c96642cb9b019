/*
 * Collects what was shared in the chat, photos on one tab and links and numbers on the other,
 * newest first. `MediaDrawer` takes the messages of the open room or of all rooms, derives both
 * collections from them on each render and passes one on to `Photos` or `Links`. Both lists let a
 * member jump to the message an entry came from, which also closes the drawer. Tab and scope are
 * the component's own state and last only while it's mounted.
 */
import { useState } from 'preact/hooks';
import { getEventImages } from '../../../core/device/images';
import type { Memo } from '../../../core/types';
import { formatDateYMD, formatTimeHM } from '../../../core/values/dates';
import { copyImageDataToClipboard } from '../../../images/copy-save';
import {
  copyWithFeedback,
  EmptyState,
  Icon,
  openLink,
  quietEmoji,
  Segmented,
  SmallButton,
  useObservable,
} from '../../../ui';
import { parseChatStickerContent } from '../../members/content';
import { sentAt } from '../../members/message';
import { Picture } from '../../members/picture';
import { useChatMessages } from '../../members/use-memos';
import { downloadChatAttachmentImg } from '../messages/save-picture';
import { allMessages, roomOf } from '../rooms';
import { chat } from '../state';
import { jumpToOfficeChatMessage } from './search';
import { SHARED_KINDS, sharedItemsIn } from './shared-items';

/**
 * The same fallback serves captions, the list of links and the names of saved files.
 */
const senderOf = (memo: Memo) => memo.owner_name || '멤버';

/** "2025. 03. 07" */
const dayOf = (memo: Memo) =>
  !memo.created_at || sentAt(memo)
    ? formatDateYMD(sentAt(memo) || Date.now()).replaceAll('-', '. ')
    : '최근 사진';

/**
 * Expects messages that hold at least one picture, in the order in which they are to appear.
 */
function Photos({ messages }: { messages: readonly Memo[] }) {
  if (!messages.length) {
    return (
      <EmptyState icon="🖼️">
        <b>주고받은 사진이 없습니다</b>
        <p>채팅창에 Ctrl+V 붙여넣기나 드래그로 올린 이미지들이 날짜별로 깔끔하게 이곳에 모입니다.</p>
      </EmptyState>
    );
  }
  // A `Set` keeps the order of first appearance, so the days follow the messages: newest first.
  // The label itself is what groups them, and it's later passed on for the file name, where its
  // spaces are dropped: "2025. 03. 07" becomes "2025.03.07".
  const days = [...new Set(messages.map(dayOf))];
  return (
    <>
      {days.map((day) => {
        const ofDay = messages.filter((memo) => dayOf(memo) === day);
        return (
          <section key={day}>
            <h4>
              <Icon emoji="📅" /> {day} ({ofDay.length}장)
            </h4>
            <div class="chat-photo-grid">
              {ofDay.map((memo) => {
                // The first picture stands for the whole message. The caller has filtered out
                // memos without pictures, so the empty default mainly satisfies the type.
                const [source = ''] = getEventImages(memo);
                const sender = senderOf(memo);
                return (
                  <figure key={memo.id}>
                    <Picture
                      source={source}
                      title={`${sender}님 공유 사진 (${day})`}
                      hint="클릭하여 크게 보기"
                    />
                    <figcaption class="truncate">{sender}</figcaption>
                    <div>
                      <SmallButton
                        icon="📋"
                        title="이미지 클립보드 복사"
                        onClick={(event) => copyImageDataToClipboard(source, event)}
                      />
                      <SmallButton
                        icon="💾"
                        title="내 PC에 저장"
                        onClick={() => downloadChatAttachmentImg(source, sender, day)}
                      />
                      <SmallButton
                        icon="↗"
                        title="이 사진이 전송된 대화 위치로 이동"
                        onClick={() => jumpToOfficeChatMessage(memo.id)}
                      />
                    </div>
                  </figure>
                );
              })}
            </div>
          </section>
        );
      })}
    </>
  );
}

/**
 * One shared item together with the message it was found in, which supplies sender, time and the
 * place to jump to.
 */
type Found = ReturnType<typeof sharedItemsIn>[number] & { memo: Memo };

function timeOf(memo: Memo): string {
  // A message without a usable time shows the present moment instead of a day in 1970.
  const date = new Date(sentAt(memo) || Date.now());
  return `${date.getMonth() + 1}/${date.getDate()} ${formatTimeHM(date)}`;
}

/**
 * Without a scheme, an address would be read as a path relative to this page. One that has http or
 * https, in capitals or not, stays as written.
 */
const withScheme = (address: string) => (/^https?:/i.test(address) ? address : `https://${address}`);

/**
 * A message can supply several items, so each key joins its id with the value. Only links get a
 * button to open them; every kind can be copied and traced back to its message.
 */
function Links({ items }: { items: readonly Found[] }) {
  if (!items.length) {
    return (
      <EmptyState icon="🔗">
        <b>공유된 링크·전화번호·계좌가 없습니다</b>
        <p>대화 중 주고받은 인터넷 주소(URL), 연락처, 은행 계좌번호가 자동으로 분류되어 모입니다.</p>
      </EmptyState>
    );
  }
  return (
    <ul>
      {items.map(({ kind, value, memo }) => (
        <li key={`${memo.id} ${value}`}>
          <small>
            {quietEmoji(SHARED_KINDS[kind])} · {senderOf(memo)} <time>{timeOf(memo)}</time>
          </small>
          <p>{value}</p>
          {kind === 'link' && <SmallButton onClick={() => openLink(withScheme(value))}>🌐 열기</SmallButton>}
          <SmallButton onClick={() => copyWithFeedback(value, { toast: '📋 클립보드에 복사되었습니다!' })}>
            📋 복사
          </SmallButton>
          <SmallButton variant="ghost" onClick={() => jumpToOfficeChatMessage(memo.id)}>
            ↗ 대화위치
          </SmallButton>
        </li>
      ))}
    </ul>
  );
}

export function MediaDrawer({ close }: { close: () => void }) {
  useChatMessages();
  const { target } = useObservable(chat);
  const [tab, setTab] = useState<'photos' | 'links'>('photos');
  const [isEverywhere, setEverywhere] = useState(false);
  // `toReversed` makes a copy. The array of a room is shared with the message list and the search,
  // and reversing it in place would turn their order around.
  const messages = (isEverywhere ? allMessages() : roomOf(target).messages).toReversed();
  // Both collections are worked out whichever tab is open, because each tab's label shows its
  // count.
  const photos = messages.filter((memo) => getEventImages(memo).length > 0);
  // A sticker's content has a format of its own and isn't searched for links or numbers. A message
  // without content counts as empty text and adds nothing.
  const items = messages.flatMap((memo) =>
    parseChatStickerContent(memo.content)
      ? []
      : sharedItemsIn(memo.content ?? '').map((item) => ({ ...item, memo })),
  );
  // `as const` keeps the values as the literals 'photos' and 'links', which `setTab` accepts; as
  // plain strings they wouldn't fit.
  const tabs = [
    { value: 'photos', id: 'chat-drawer-tab-photos', label: `🖼️ 사진 (${photos.length})` },
    { value: 'links', id: 'chat-drawer-tab-links', label: `🔗 링크·번호 (${items.length})` },
  ] as const;
  return (
    <div id="office-chat-media-drawer">
      <header>
        <Segmented options={tabs} value={tab} onChange={setTab} />
        <span class="spacer" />
        <SmallButton
          id="chat-drawer-scope-btn"
          active={isEverywhere}
          title="현재 대화방 / 전체 대화방 모아보기 전환"
          onClick={() => setEverywhere(!isEverywhere)}
        >
          {isEverywhere ? '전체방' : '현재방'}
        </SmallButton>
        <SmallButton icon="✕" title="서랍 닫기" onClick={close} />
      </header>
      <div id="office-chat-drawer-body">
        {tab === 'photos' ? <Photos messages={photos} /> : <Links items={items} />}
      </div>
    </div>
  );
}
