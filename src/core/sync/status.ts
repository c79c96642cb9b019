/** What the page says about its connection. */

const STATES = {
  none: { badge: '로컬 실시간 모드', isOnline: false, settings: '' },
  online: { badge: '☁️ 실시간 연동중', isOnline: true, settings: '🟢 실시간 자동 동기화 활성화됨' },
  failed: {
    badge: '로컬 DB 모드 (미연결)',
    isOnline: false,
    settings: '💾 로컬 단독 저장 모드 (오프라인 작동중)',
  },
} as const;

export function showConnection(now: keyof typeof STATES): void {
  const { badge, isOnline, settings } = STATES[now];
  // Without a document, as in a test or a worker, both lookups give undefined and nothing is
  // shown.
  const element = globalThis.document?.getElementById('sync-badge');
  if (element) {
    element.textContent = badge;
    // The two classes are switched as opposites, so the badge never carries both. `none` and
    // `failed` differ by their text, not by their class.
    element.classList.toggle('online', isOnline);
    element.classList.toggle('offline', !isOnline);
  }
  const line = globalThis.document?.getElementById('settings-sync-status-display');
  if (line && settings) line.textContent = settings;
}
