/**
 * The bill-of-quantities studio, a script beside the page's own. An update replaces the page and leaves this
 * as it is, so it bundles what it uses and meets the page only through the names in `page.ts`.
 */
import { page } from './page';
import { jumpToSection, openZodazBoqStudioModal } from './screen/window';

const names = globalThis as unknown as Record<string, unknown>;

if (!names['__zodazBoqStudioInit']) {
  names['__zodazBoqStudioInit'] = true;
  names['openZodazBoqStudioModal'] = openZodazBoqStudioModal;
  names['__zodazJumpSec'] = jumpToSection;
  page.addTitleBarButton?.({
    id: 'btn-zodaz-boq-top',
    text: () => '🏗️ 누브라 내역서',
    title: '주식회사 누브라 관급·건축 내역서 스튜디오 (7시트 일위대가·단가대비표·조달청 API)',
    press: () => openZodazBoqStudioModal(),
    inBar: true,
  });
}
