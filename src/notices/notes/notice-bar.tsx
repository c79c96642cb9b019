/*
 * Shows the maker's notice to the firm as a bar, but holds it back while a note is open.
 */
import { Badge, SmallButton, useObservable } from '../../ui';
import { clearDirectNotice, directNotice, hideDirectNotice } from './direct-notice';
import { openNote } from './notes';

/**
 * Hiding comes first and is remembered on this device, so the bar goes at once, whatever becomes
 * of the request.
 */
function dismiss() {
  hideDirectNotice();
  void clearDirectNotice();
}

export function DirectNoticeBar() {
  const notice = useObservable(directNotice);
  const isBehindNote = useObservable(openNote) !== undefined;
  if (!notice || isBehindNote) return null;
  return (
    <div id="direct-member-banner" role="status">
      <Badge tone="success">💌 관리자 1:1 안내</Badge>
      <p id="direct-member-banner-text">{notice.text}</p>
      <SmallButton id="btn-dismiss-direct-notice" onClick={dismiss}>
        ✓ 확인 닫기
      </SmallButton>
    </div>
  );
}
