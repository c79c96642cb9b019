/** The selected day's events as stops in time order. */
import './route.css';
import { readable } from '../../books/readable';
import { byStartTime, timeSpanOf } from '../../books/recurrence';
import { isBookEntry, isGiroBillEvent, isPaidPurchase } from '../../books/rules/classify';
import { userChanged } from '../../core/app-events';
import { command } from '../../core/command';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { safeColor } from '../../core/values/colors';
import { today } from '../../core/values/dates';
import {
  Badge,
  Button,
  closeModal,
  copyWithFeedback,
  EmptyState,
  Hint,
  Icon,
  Modal,
  ModalContent,
  quietEmoji,
  showModal,
  useEmitter,
  useRows,
} from '../../ui';
import { routeText } from '../actions/messenger-texts';
import { getEventsForDate } from '../date-index';
import { kakaoMapUrl, MapLink, naverMapUrl } from '../maps';

/**
 * Opening, closing and the Modal itself must use the same id, or the buttons would reach nothing.
 */
const ID = 'route-modal';

/** The route may be that of another day. */
const dayWord = (date: string, word: string) => (date === today() ? word : date);

/** Nobody drives to a voucher, a bill or wages, and the copied route leaves the office. */
const isStop = (event: CalendarEvent) =>
  !isBookEntry(event) && !isGiroBillEvent(event) && !isPaidPurchase(event);

/**
 * Called afresh by the list and by the copy command, so the copied text has the same day, filter
 * and order as the stops on screen.
 */
function selectedRoute() {
  const date = state.selectedDate || today();
  // The filter comes before the sort for a reason: sort works in place, and filter has already
  // made a new array, so the one that getEventsForDate returned keeps its order.
  return { date, stops: getEventsForDate(date).filter(isStop).sort(byStartTime) };
}

export const openRouteModal = command('openRouteModal', () => showModal(ID));

const copyDailyRouteForKakao = command('copyDailyRouteForKakao', async () => {
  const { date, stops } = selectedRoute();
  // Leaves before the clipboard is touched, so what was copied earlier stays there.
  if (!stops.length) return showToast('복사할 일정이 없습니다.', 'warn');
  await copyWithFeedback(routeText(date, stops), {
    toast: `🚗 ${dayWord(date, '오늘의')} 전체 이동 동선이 카카오톡 공유 양식으로 복사되었습니다!`,
  });
});

/**
 * The location of the stop just before arrives as from. It is undefined for the first stop and
 * empty when that stop has no address, and the hint is then left out. It looks back one stop only:
 * after A and a stop without an address, C doesn't name A. A stop without a place of its own gets
 * neither map links nor the hint.
 */
function Stop({ stop, number, from }: { stop: CalendarEvent; number: number; from?: string | null }) {
  const { client_name: client, location: place, contact_phone: phone } = stop;
  return (
    <li style={{ '--event': safeColor(stop.color) }}>
      <header>
        <h3>{quietEmoji(`🚩 ${number}코스 (${timeSpanOf(stop)}) · ${readable(stop).title}`)}</h3>
        <Badge>{stop.category || '업무'}</Badge>
      </header>
      <p>
        {client && (
          <span>
            <Icon emoji="🏢" /> <b>{client}</b>
          </span>
        )}
        {place ? <span>{quietEmoji(`📍 ${place}`)}</span> : <span class="tone-muted">(주소 미입력)</span>}
        {phone && <a href={`tel:${phone}`}>{quietEmoji(`📞 ${phone}`)}</a>}
      </p>
      {place && (
        <p class="route-links">
          <MapLink url={naverMapUrl(place)}>🗺️ 네이버지도 위치</MapLink>
          <MapLink url={kakaoMapUrl(place)}>🚕 카카오맵 길찾기</MapLink>
          {from && <span class="tone-muted">⬅ 이전 장소({from})에서 이동</span>}
        </p>
      )}
    </li>
  );
}

function Route() {
  // The results of both hooks are dropped. They are called for the redraw when events or the user
  // change, since selectedRoute is a plain function that subscribes to nothing.
  useRows('cal_events');
  useEmitter(userChanged);
  const { date, stops } = selectedRoute();
  return (
    <ModalContent
      title={<span id="route-modal-title">{quietEmoji(`🚗 ${date} 방문·미팅 이동 동선 & 시간순 코스`)}</span>}
      footer={
        <>
          <Button onClick={() => closeModal(ID)}>닫기</Button>
          <Button id="btn-copy-route-kakao" variant="primary" onClick={() => copyDailyRouteForKakao()}>
            {`💬 ${dayWord(date, '오늘')} 전체 동선 카톡용 복사`}
          </Button>
        </>
      }
    >
      <Hint>
        선택한 날짜의 일정을 시간순 이동 동선으로 정리했습니다. 각 장소별 지도 열기 및 이전 장소에서의
        길찾기가 가능합니다.
      </Hint>
      <div id="route-list-container">
        <ul>
          {stops.map((stop, index) => (
            <Stop key={stop.id} stop={stop} number={index + 1} from={stops[index - 1]?.location} />
          ))}
        </ul>
        {!stops.length && <EmptyState icon="🚗">선택한 날짜({date})에 등록된 일정이 없습니다.</EmptyState>}
      </div>
    </ModalContent>
  );
}

export const RouteModal = () => (
  <Modal id={ID} class="route" width="720px" closesUnasked>
    <Route />
  </Modal>
);
