/**
 * The manual's cards, shown in the program and printed in the book. To describe a feature, add items to its
 * card, and a line to PICTURES in scripts/manual/pictures.ts for its picture; then run `npm run manual`.
 */

export interface Item {
  /**
   * Shown in bold before the text, and also the key of the rendered list entry, so two items of
   * one card need different leads. Backticks do nothing here, because `ItemList` splits only
   * `text`.
   */
  lead: string;
  /** Button labels and keys stand between backticks. */
  text: string;
  /** A command of the feature described: without it the item is left out. */
  needs?: string;
}

/**
 * One card. `CARDS` is checked against this type, and `available` returns the same shape with
 * fewer items, so the modal handles a filtered card just like a full one. A card has two levels of
 * conditions: its own `needs` decides about the whole, then those of the items decide about single
 * entries.
 */
export interface Section {
  /**
   * The heading inside the card, and with ` 화면` added the alternative text of its picture. The tab
   * takes its label from `TOPICS` instead, so the two differ: the tab `8️⃣ QR연동·권한·백업` opens the
   * card `직원과 함께, 안전하게`. A change to one leaves the other as it was.
   */
  title: string;
  /** `assets/manual-<picture>.webp` */
  picture?: string;
  /**
   * A command without which the whole card goes, together with its tab, even when some of its
   * items need nothing. Without `openEventModal`, for example, the card of m7 is left out although
   * its chat items ask for `toggleOfficeChatPanel`. A card that has no such field, like m1 and m8,
   * stays as long as one of its items does.
   */
  needs?: string;
  /**
   * Shown in this order. The list is read-only because the cards are shared by all callers:
   * filtering has to build a new array, or an item dropped once would be gone for the next call
   * too.
   */
  items: readonly Item[];
}

/**
 * Without a third argument `needs` is there but undefined, which `available` reads as no
 * condition, so the item stays whenever its card does. Backticks in `text` have to come in pairs:
 * `ItemList` splits at them and sets the pieces with an odd index as labels. "a `b` c" gives three
 * pieces, of which the middle one is a label; with the closing backtick forgotten, the rest of the
 * sentence becomes part of it.
 */
export const item = (lead: string, text: string, needs?: string): Item => ({ lead, text, needs });

/** The tabs, in their order. One is shown as soon as it has a card. */
export const TOPICS = {
  m_ai: '✨ AI 명령 비서·고속OCR(핵심)',
  m1: '1️⃣ 설치·9종테마·사이드바',
  m2: '2️⃣ 일정·업종팩',
  m3: '3️⃣ 초성단가·견적보관함',
  m4: '4️⃣ 통합장부·미수정산',
  m_ocr: '📸 3분류AI OCR·매입/매출/지로',
  m_designer: '🎨 디자인소스·필수사이트',
  m5: '5️⃣ 거래처사업자·원장CRM',
  m6: '6️⃣ 방문동선·연속공정',
  m7: '7️⃣ 포스트잇·사진첨부·폴더',
  m8: '8️⃣ QR연동·권한·백업',
  m_hometax: '🏛️ 홈택스 .xls 일괄발급',
  m_mail: '📧 메일 PDF 일괄발송',
  m_kakao: '💬 카톡PDF·이미지·직인동기화',
};

/**
 * Derived from `TOPICS`, so a new tab needs its key in one place only, and a card under a key that
 * has no tab fails the type check. The same keys serve at run time: `switchManualTab` takes them,
 * and the modal writes them into `data-mtab` and `data-msec`.
 */
export type Topic = keyof typeof TOPICS;

/**
 * `satisfies` checks each card while the literal keeps its own type, and `Partial` lets a topic be
 * listed before it has a card. The order of the keys here has no effect on the screen, because
 * `availableCards` follows `TOPICS`; the order of the items within a card does count. The names in
 * `needs` are plain strings that the compiler can't compare with the commands: after a command is
 * renamed, its item or card disappears without an error until the name here is changed as well.
 */
export const CARDS = {
  m_ai: {
    title: '말로 시키는 AI 비서',
    picture: 'assistant',
    needs: 'toggleAiSecretaryDrawer',
    items: [
      item(
        '부르기',
        '안전모를 쓴 `AI 비서` 버튼을 누르고 하고 싶은 말을 쓰세요. `🎤`로 말해도 되고, 버튼은 끌어서 옮길 수 있습니다.',
      ),
      item(
        '일정',
        '“내일 오후 2시 하늘카페 시공 50만원 일정 잡아줘”라고 하면 등록 카드가 뜹니다. 날짜와 제목을 고친 뒤 `✅ 달력에 바로 등록`을 누르거나 “응”이라고 답하세요. “내일 하늘카페 일정 모레로 옮겨줘”도 됩니다.',
      ),
      item(
        '장부',
        '“하늘카페 거래내역에 현수막 5만원 추가해줘”는 바로 장부에 오르고, 잘못 말했으면 `🗑️ 방금 등록 취소`로 되돌립니다. “금강건설 미수금 얼마야?”라고 물으면 잔액과 명세표 버튼이 나옵니다.',
      ),
      item('거래처 이름 빨리 쓰기', '`@`를 치고 초성을 쓰면 거래처가 나옵니다. `Enter`로 고르세요.'),
      item(
        'AI 키',
        '위의 일은 키 없이 됩니다. 자유로운 질문, 사진 읽기, 견적서 작성은 `🔑 API키`에서 구글 무료 키를 연결하면 켜집니다. 이때 질문에 필요한 회사 자료가 그 AI 서비스로 전송됩니다.',
      ),
      item('사진으로 시키기', '카톡 캡처나 명세표를 `Ctrl+V`로 붙이고 “이 내용으로 견적서 써줘”라고 하세요.'),
      item(
        '견적서 초안',
        '견적 스튜디오 맨 위 줄에 “하늘카페 채널간판 4m 견적서 써줘”라고 쓰면 AI가 지난 단가로 품목표를 채웁니다. AI 키가 있어야 합니다. 금액을 확인하고 저장하세요. `↩️ 되돌리기`는 쓰던 내용을 돌려놓습니다.',
        'runInlineAiQuoteDraft',
      ),
      item(
        '기억',
        '“기억해: 하늘카페는 부가세 별도”라고 하면 모든 PC에서 계속 기억합니다. `🧠 기억`에서 고치거나 지웁니다.',
      ),
      item(
        '창 분리',
        '`🪟 창 분리`는 비서를 달력 밖의 창으로 뺍니다. 창이 보이지 않으면 버튼을 오른쪽 단추로 누르세요.',
      ),
    ],
  },
  m1: {
    title: '바탕화면 달력을 내 방식대로',
    picture: 'display-menu',
    items: [
      item(
        '창 옮기기',
        '맨 위 줄을 끌면 창이 움직이고, 두 번 누르면 화면에 꽉 찹니다. `✕`로 닫아도 트레이에 남아 있고 `Alt+C`로 다시 나옵니다.',
      ),
      item(
        '테마와 글자',
        '`🎨 화면·도구`에서 아홉 가지 테마와 투명도를 고르고 `가-` `가+`로 글자 크기를 맞춥니다. 이 PC에만 적용됩니다.',
      ),
      item(
        '사이드바',
        '자주 쓰는 메뉴는 끌어서 위로 올려 두세요. 메뉴에 마우스를 올리면 맨 위에 나오는 `↺ 순서초기화`를 누르면 처음 순서로 돌아갑니다.',
      ),
      item(
        '칸 너비',
        '사이드바, 오른쪽 일정 칸, 요일 사이의 경계를 끌면 너비가 바뀌고, 두 번 누르면 처음 너비가 됩니다.',
      ),
      item(
        '늘 곁에 두기',
        '`📌 고정`은 달력을 다른 창 위에 두고, `📱 미니위젯`은 그날의 일정과 포스트잇만 화면 오른쪽에 좁게 띄웁니다.',
      ),
    ],
  },
  m2: {
    title: '일정 넣기와 우리 업종에 맞추기',
    picture: 'event',
    needs: 'openEventModal',
    items: [
      item('새 일정', '날짜를 두 번 누르거나, 다른 프로그램을 쓰다가도 `Alt+N`을 누르면 입력 창이 열립니다.'),
      item(
        '한 줄로 끝내기',
        '제목에 “하늘카페 현수막 2개 3만원”이라고 쓰면 거래처, 품목, 금액이 채워집니다. 직접 쓴 칸은 바뀌지 않습니다.',
        'runLiveSmartTitleParse',
      ),
      item(
        '부가세와 지난 단가',
        '“개당 5천원”, “VAT 별도”도 읽습니다. 등록된 거래처는 부가세가 따로 붙으니 제목 아래 줄의 청구액을 보고, 다르면 옆의 `전환` 버튼을 누르세요. 금액 없이 지난번과 같은 제목을 쓰면 그때 금액이 들어갑니다.',
        'runLiveSmartTitleParse',
      ),
      item('날짜 바꾸기', '일정을 끌어 다른 날에 놓으세요. 며칠에 걸친 일정은 길이가 그대로 유지됩니다.'),
      item(
        '공용과 개인',
        '공용 일정은 직원 모두가 보고, 개인 일정은 나만 봅니다. 정기 점검은 `🔁 반복 일정 설정`으로 한 번만 넣고, 쉬는 날은 `이 날 제외`로 뺍니다.',
      ),
      item(
        '업종팩',
        '`⚙️ 업종·품목버튼 설정`에서 열 가지 업종 중 하나를 고르면 작업 분류와 빠른 버튼이 그 업종에 맞게 바뀝니다. 버튼은 더하거나 뺄 수 있습니다.',
        'applyFullIndustryPack',
      ),
    ],
  },
  m3: {
    title: '견적서 쓰고 보관하기',
    picture: 'quote-studio',
    needs: 'openQuoteStatementManagerModal',
    items: [
      item(
        '견적 쓰기',
        '`🧾 견적서 · 명세서`에서 거래처와 품목, 수량, 단가를 넣으면 부가세와 합계가 계산됩니다. 엑셀에서 복사한 표도 붙여 넣을 수 있습니다.',
      ),
      item(
        '초성으로 단가 찾기',
        '품목 칸에 “ㅎㅅㅁ”만 쳐도 현수막과 그 거래처에 지난번 받은 단가가 나옵니다. `↑` `↓` `Enter`로 고르고, `☆`를 누르면 고정단가 품목이 됩니다. 거래처를 넣으면 그 거래처의 지난 품목이 버튼으로도 나옵니다.',
        'buildQuoteItemAutocompleteCandidates',
      ),
      item(
        '옛 견적에서 배운 단가',
        '`🧠 AI 견적학습`에서 지난 견적서가 든 폴더를 한 번만 지정하세요. 그 뒤로는 품목마다 평소 받던 단가가 그 견적의 부가세 방식에 맞춰 아래에 보이고, 빠뜨린 크레인이나 시공비를 알려 줍니다. 나중에 넣은 파일도 저절로 배웁니다.',
        'buildTekvoQuoteAiContext',
      ),
      item(
        '배울 수 있는 파일',
        '엑셀, CSV, 하청업체와 나눈 카톡 대화(.txt)는 키 없이 읽습니다. PDF와 사진은 AI 키가 있어야 하고, 이때 그 문서가 AI 서비스로 전송됩니다. 배운 단가는 이 PC에만 있으니 `💾 DB 백업`으로 남겨 두세요.',
        'buildTekvoQuoteAiContext',
      ),
      item(
        '보관함',
        '아직 계약 전이면 `📥 견적 보관함 저장`을 누르세요. 달력과 장부에는 오르지 않고, 고칠 때마다 이전 버전이 남습니다.',
      ),
      item('계약되면', '`💾 달력·장부에 저장` 한 번으로 일정과 매출이 함께 등록됩니다.'),
      item(
        '인쇄',
        '`📄 A4 견적서 인쇄/PDF`나 `🧾 A4 거래명세서 인쇄/PDF`를 누르면 로고와 도장이 찍혀 나옵니다.',
      ),
      item(
        '미리보기에서 고치기',
        '위쪽 줄에서 문서 종류, 일곱 가지 테마, 부가세 방식을 바꾸고, 글자는 눌러서 바로 고칩니다. 여기서 고친 것은 이번 출력에만 쓰입니다.',
      ),
      item(
        '관급 공사 내역서',
        '`🏗️ 누브라 내역서`에서 초성으로 품목을 넣으면 원가계산서와 표지까지 계산됩니다. `📊 A4 7시트 .xlsx`는 수식이 살아 있는 엑셀로 저장합니다. 들어 있는 단가는 예시이니 `💰 단가대비표`에서 실제 단가로 바꾸거나 지난 내역서 엑셀을 학습시키세요.',
        'openZodazBoqStudioModal',
      ),
      item(
        '내역서 보관',
        '내역서는 이 기기에 저장되고 백업에도 함께 들어갑니다. `💾 보관함 저장`을 눌러 두면 나중에 열어도 저장할 때의 단가 그대로이고, 그 뒤 단가가 바뀌었으면 현재 금액과의 차이를 알려 줍니다.',
        'openZodazBoqStudioModal',
      ),
    ],
  },
  m4: {
    title: '받을 돈과 줄 돈',
    picture: 'ledger',
    needs: 'openPurchaseStatementManagerModal',
    items: [
      item(
        '두 장부',
        '`💰 매출 · 미수금 원장`은 받을 돈, `📦 매입처 · 외상정산`은 줄 돈입니다. 금액을 넣은 일정은 저절로 매출에 오릅니다.',
      ),
      item('전표 넣기', '품목이 여럿이면 `＋ 새 전표 입력`, 금액 하나면 `✍️ 3초 수기 등록`이 빠릅니다.'),
      item(
        '수금과 지급',
        '거래처를 고르고 `💵 수금 등록`을 누르면 `결제액`에 남은 미수금이 들어 있습니다. 실제로 받은 금액으로 고쳐 저장하면 오래된 미수금부터 채워지고, 남는 돈은 선입금이 됩니다.',
      ),
      item(
        '미리 받은 돈',
        '거래구분을 `💰 선입`으로 넣어 두면 그 거래처의 다음 전표에서 저절로 빠집니다. 전표를 고치거나 지워도 잔액은 다시 맞춰집니다.',
      ),
      item(
        '거래처마다 다른 부가세',
        '전표 창의 `+ 장부등록/수정`에서 부가세 포함, 별도, 미적용을 정해 두세요. 상호를 고치면 지난 전표도 함께 옮겨집니다.',
      ),
      item('누가 안 냈나', '미수금 잔액 칸을 누르면 돈이 남은 거래처가 금액순, 오래된 순으로 나옵니다.'),
      item(
        '정중한 안내',
        '거래처를 고르고 그 이름 옆 더보기 메뉴에서 `💬 정산안내 카톡복사`를 누르면 밀린 내역과 입금 계좌가 담긴 안내 문구가 나옵니다.',
        'openUnpaidKakaoReminderModal',
      ),
    ],
  },
  m_ocr: {
    title: '종이를 찍으면 장부가 됩니다',
    picture: 'ocr',
    needs: 'openOcrReceiptModal',
    items: [
      item(
        '사진 한 장',
        '`📸 명세표·지로 OCR`에서 거래명세표나 영수증을 찍거나 고르세요. 카톡으로 받은 사진은 복사한 뒤 `Ctrl+V`면 됩니다.',
      ),
      item(
        '보고 고치기',
        '사진 옆에 읽은 내용이 채워집니다. 틀린 곳은 감지된 단어를 눌러 바꾸고, 합계를 꼭 확인하세요. 보이지 않은 금액은 장부에 오르지 않습니다.',
      ),
      item(
        '매입·매출·지로',
        '종류는 저절로 가려집니다. 다르면 위의 세 칸에서 고르세요. 파란 단추를 누르면 그 거래처의 원장에 들어갑니다.',
      ),
      item(
        '아는 거래처',
        '한 번 등록한 매입처는 다음부터 사업자번호나 계좌로 알아보고 정확한 상호로 넣습니다.',
      ),
      item(
        '일정의 원가로',
        '일정 창에서 `📸 견적·명세서·영수증 OCR 자동입력`을 누르면 영수증이 그 일의 원가에 더해집니다. 받을 돈은 그대로입니다.',
      ),
      item('고지서', '통행료·과태료·세금·보험료는 납부기한에 맞춰 달력과 `🏛️ 지로 · 공과금`에 들어갑니다.'),
      item(
        '문자로 받은 내역',
        '`추출된 원본 텍스트 보기`를 펼쳐 붙여넣고 `⚡ 위 텍스트로 항목 다시 추출`을 누르세요.',
      ),
      item('연습', '`🧪 샘플·센터`에 연습용 명세표, 전표, 고지서가 있습니다.'),
    ],
  },
  m_designer: {
    title: '디자인소스와 필수 사이트',
    picture: 'design-hub',
    needs: 'openDesignerPelmoHubModal',
    items: [
      item(
        '사이트 찾기',
        '`🎨 디자인소스 · 필수사이트`에 무료 폰트, 투명 PNG, 벡터, 지도, 인허가 사이트가 모여 있습니다. 카드를 누르면 브라우저에서 열립니다.',
      ),
      item('즐겨찾기', '자주 가는 사이트의 `☆`를 누르면 맨 앞에 섭니다.'),
      item(
        '우리 사이트 더하기',
        '`➕ 디자인소스·사이트 등록`은 `🌐 전체공개`로 열리며, 같은 클라우드를 쓰는 모든 회사가 봅니다. `🔒 비공개`를 고르면 우리 회사의 이 기기에만 남습니다.',
      ),
      item(
        '마음이 바뀌면',
        '내가 올린 카드의 `🔒비공개`를 누르면 다른 회원에게서 내려갑니다. 연결이 끊겨 있으면 아직 보인다고 알려 주고, 연결되는 대로 내립니다.',
      ),
    ],
  },
  m5: {
    title: '거래처의 모든 것을 한 화면에',
    picture: 'clients',
    needs: 'openClientHistoryModal',
    items: [
      item('주소록', '일정에 쓴 거래처는 `🏢 거래처 히스토리`에 저절로 모입니다.'),
      item(
        '사업자 정보',
        '`➕ 신규/정보등록`에서 사업자번호와 이메일을 한 번 넣어 두면 견적서와 세금계산서 자료에 채워집니다.',
      ),
      item(
        '상호가 바뀌면',
        '`✏️ 거래처 사업자·담당자 수정`에서 이름을 고치세요. 지난 일과 장부, 예약 메일이 새 이름으로 따라옵니다.',
      ),
      item('지난 거래', '거래처를 고르면 지금까지의 일과 매출, 남은 미수금이 보입니다.'),
      item(
        '정산',
        '`🧾 발행·장부`에서 여러 건을 합친 거래명세서를 만들고, `💰 통합 장부·정산소`에서 그 달의 매출과 미수금을 정리합니다.',
      ),
      item('현장 사진', '`🖼️ 첨부사진·이미지 모아보기`에서 그 거래처의 사진을 한꺼번에 봅니다.'),
    ],
  },
  m6: {
    title: '현장 돌기와 뒷일 챙기기',
    picture: 'route',
    needs: 'openRouteModal',
    items: [
      item(
        '오늘의 동선',
        '고른 날짜 옆의 `🚗`를 누르면 그날 갈 곳이 시간순으로 나옵니다. `💬 오늘 전체 동선 카톡용 복사`로 기사님께 보내세요.',
      ),
      item('연속 공정', '새 일정을 넣을 때 연속 공정을 켜면 시안, 제작, 시공 일정이 한 번에 잡힙니다.'),
      item(
        '후속 예약',
        '저장해 둔 일정을 열고 `🔁 후속예약`을 누르면 1주에서 1년 뒤의 점검 일정이 생깁니다.',
      ),
      item(
        '허가와 A/S 만기',
        '일정 창의 만기관리 칸에서 간판 종류를 고르면 허가 3년, 무상 A/S 1년 만기가 대장에 쌓입니다. `만기 대장 보기`를 열면 허가 만기가 60일 안으로 다가온 곳이 표시되고, 손님께 보낼 문구도 복사됩니다. 메뉴의 `🧮 자재계산 · 허가만기`에도 만기가 다가온 건수가 표시됩니다.',
        'openSignCalcPermitModal',
      ),
      item(
        '자재 계산',
        '만기 대장 옆의 `🧮 자재·원가`는 현수막, 채널간판, 판재의 자재와 금액을 계산합니다. `🧾 견적서에 넣기`를 누르면 품목이 됩니다.',
        'openSignCalcPermitModal',
      ),
      item('감사 인사', '`💝 상담·방문 감사인사 복사`를 눌러 손님께 보낼 문구를 카톡에 붙여 넣습니다.'),
      item(
        '못 끝낸 일',
        '끝내지 못한 일은 오른쪽의 `⚠️ 미완료 이월 대상`에 모입니다. 펼쳐서 `📅 모두 오늘로 이월`을 누르면 한 번에 옮겨집니다.',
      ),
    ],
  },
  m7: {
    title: '포스트잇과 채팅, 일정에 붙이는 사진',
    picture: 'chat',
    needs: 'openEventModal',
    items: [
      item(
        '포스트잇',
        '달력 옆 칸에 적고 `Ctrl+Enter`를 누르면 직원 모두에게 보입니다. `개인`에 적은 것은 나만 봅니다. 다른 프로그램을 쓰다가도 `Alt+M`이면 바로 적습니다.',
        'addNewMemo',
      ),
      item(
        '쪽지',
        '`쪽지`에서 받는이를 골라 보냅니다. 읽으면 `✓ 읽음`으로 바뀝니다. 지운 포스트잇과 쪽지는 `보관`에 30일 남습니다.',
        'addNewMemo',
      ),
      item(
        '채팅',
        '`💬 멤버 채팅`에서 모두와, 또는 이름을 눌러 한 사람과 이야기합니다. 캡처한 화면은 `Ctrl+V`로 붙입니다. 말풍선 옆 숫자는 아직 읽지 않은 사람 수입니다.',
        'toggleOfficeChatPanel',
      ),
      item(
        '말풍선에서 바로',
        '말풍선을 오른쪽 단추로, 휴대폰에서는 그냥 누르면 답장, 공지, 일정 등록이 나옵니다. `🔍`는 초성으로도 찾고, `🗂️`에는 주고받은 사진과 계좌번호가 모여 있습니다.',
        'toggleOfficeChatPanel',
      ),
      item(
        '사진',
        '화면을 캡처한 뒤 일정 창에서 `Ctrl+V`를 누르거나 사진을 끌어다 놓으세요. 용량은 알아서 줄어듭니다.',
      ),
      item('문서', 'PDF, 엑셀, 한글 파일을 끌어다 놓으면 그 일정의 견적 첨부로 들어갑니다.'),
      item(
        '크게 보기',
        '사진을 누르면 크게 열립니다. `←` `→`로 넘기고 `Ctrl+C`로 복사합니다.',
        'openImageLightbox',
      ),
      item(
        '사진으로 실측',
        '일정 창의 사진 아래 `📐실측`을 누르면 간판 크기를 사진에서 잽니다. 출입문처럼 크기를 아는 것 하나만 찍혀 있으면 됩니다.',
        'openMesuroWorkspaceModal',
      ),
      item(
        '사진대지',
        '일정 창의 `🖼️ 사진대지`를 누르면 시공 전·후 사진이 A4 사진대지가 됩니다. 관공서와 본사에 그대로 냅니다.',
        'openPhotoReportModal',
      ),
      item(
        '작업 폴더',
        '시안이 든 폴더를 일정에 연결해 두면 `📂 작업폴더 열기`로 바로 열립니다.',
        'openWorkFolderPath',
      ),
    ],
  },
  m8: {
    title: '직원과 함께, 안전하게',
    picture: 'phone',
    items: [
      item(
        '회사 전용코드',
        '맨 위의 🏠 단추를 누르면 우리 회사 코드가 나옵니다. 다른 PC에서는 같은 창에 그 코드를 넣으면 같은 달력을 봅니다.',
      ),
      item(
        '클라우드',
        '여러 기기가 함께 쓰려면 회사의 클라우드가 있어야 합니다. 맨 위에 `로컬 실시간 모드`라고 나오면 아직 없는 것입니다. 프로그램을 설치해 준 분께 「회사 클라우드 준비하기」 안내서(docs/cloud.md)의 10단계를 부탁하세요. 그때까지도 이 PC에서는 모두 쓸 수 있습니다.',
      ),
      item(
        '휴대폰 연결',
        '`📱 QR·직원공유`에서 대표 PIN을 먼저 정하고, QR 코드를 직원 휴대폰으로 찍으면 바로 연결됩니다. 직원용 링크로는 금액이 보이지 않습니다.',
        'openWorkspaceShareCenter',
      ),
      item(
        '휴대폰에서',
        '날짜를 누르면 그날 일정이 나옵니다. 거기서 바로 전화를 걸고, 지도와 `🚗 현장동선`을 엽니다. 뒤로 가기는 마지막에 연 창을 닫고, 적던 글이 있으면 먼저 묻습니다.',
        'openMobileDaySheet',
      ),
      item(
        '권한',
        '`👥 직원 · 열람권한`에서 매출을 볼 사람을 정합니다. 권한이 없으면 대표 PIN을 넣어야 열립니다.',
        'openUserModal',
      ),
      item(
        '잠그기',
        '`👑 매출·견적 열람중`을 누르면 금액이 숨겨집니다. 자리를 비울 때는 `🔒 화면잠금`을 쓰세요. 처음에는 다시 열 때 쓸 PIN과 비밀번호부터 정합니다.',
        'lockPersonalCalendarNow',
      ),
      item(
        '퇴사자',
        '계정을 삭제하고 회사 전용코드 비밀번호를 바꾸면 그 직원의 기기가 잠깁니다.',
        'openUserModal',
      ),
      item(
        '아침 메일',
        'PC 한 대의 `⚙️ 환경·메일 설정`에 메일 계정을 저장하면, 그 PC가 켜져 있는 동안 그날의 일정과 시작 전 알림이 직원마다 메일로 갑니다.',
        'sendMorningBriefingForUser',
      ),
      item(
        '백업',
        '날마다 저절로 백업됩니다. 관리자는 `🛡️ 백업 · 변경이력`에서 예전 상태로 되돌릴 수 있습니다.',
      ),
      item(
        '운영자 쪽지',
        '클라우드를 운영하는 사람이 보낸 안내는 화면에 바로 뜹니다. 지난 쪽지는 맨 위의 💌 단추에 있고, 거기서 답장도 보냅니다.',
        'openClientAdminNoteInbox',
      ),
    ],
  },
  m_hometax: {
    title: '세금계산서 한 번에 발급하기',
    picture: 'hometax',
    needs: 'openPsmHometaxExcelModal',
    items: [
      item(
        '자료 고르기',
        '매출 원장의 더보기 메뉴에서 `🏛️ 홈택스 엑셀(월별)`을 누르고 달과 거래처를 고릅니다.',
      ),
      item('사업자번호 확인', '`⚠️번호없음`이 붙은 거래처는 번호부터 넣어 주세요.'),
      item(
        '홈택스에 올리기',
        '`📥 홈택스 정식 엑셀(.xls) 다운로드`로 받은 파일을 홈택스의 일괄 발급 화면에 올립니다. 발급은 홈택스에서 끝납니다.',
      ),
      item(
        '두 번 발급 막기',
        '맨 아래 칸을 켜고 내려받으면 그 전표가 `계산서 완료`로 표시됩니다. 다음번에는 바로 위 칸을 켜서 미발행 전표만 추리세요.',
      ),
    ],
  },
  m_mail: {
    title: '월말 명세서를 메일로',
    picture: 'mail',
    needs: 'openPsmBatchEmailModal',
    items: [
      item(
        '보내는 계정',
        '메일은 PC에서 보냅니다. 처음 한 번 계정을 넣고 `✉️ 내 메일로 테스트`로 확인하세요. 막히면 `📖 설정 도움말`을 보세요.',
      ),
      item(
        '한꺼번에 보내기',
        '원장 더보기 메뉴의 `📧 메일 일괄발송`에서 거래처를 고르면 곳마다 자기 명세서 PDF가 갑니다.',
      ),
      item(
        '매달 저절로',
        '`🗓️ 예약·자동발송 관리`에서 날짜를 정해 두세요. 그 시각에 PC가 켜져 있어야 합니다.',
      ),
      item('잘 갔는지', '`📊 발송 내역`에 보낸 메일과 실패한 까닭이 남습니다.'),
    ],
  },
  m_kakao: {
    title: '도장 찍힌 문서를 카톡으로',
    picture: 'quote-sheet',
    needs: 'openQuoteSupplierModal',
    items: [
      item(
        '로고와 도장',
        '`🧾 견적서 · 명세서`의 더보기 메뉴에서 `🏢 우리 회사(공급자)·로고·도장 설정`을 한 번 채우면 회사의 모든 PC와 휴대폰에서 같은 문서가 나옵니다.',
      ),
      item('도장이 없다면', '`🔴 전자도장 자동생성`이 상호로 도장을 만들어 줍니다.'),
      item(
        'PDF로 보내기',
        '미리보기에서 `💬 카톡 PDF공유`를 누르고 카톡 대화창에서 `Ctrl+V`를 누릅니다.',
        'shareHtmlAsKakaoPdf',
      ),
      item(
        '그림으로 보내기',
        '`🖼️ 이미지복사`로 보내면 손님이 파일을 열지 않고 바로 봅니다.',
        'copyHtmlAsKakaoImage',
      ),
      item(
        '원장 보내기',
        '매출과 매입 어느 원장에서든 표 아래의 `🖨️ 기간보고서·PDF`로 거래원장, 합산 명세표, 청구서를 만듭니다.',
        'openErpPrintModal',
      ),
    ],
  },
} satisfies Partial<Record<Topic, Section>>;

/**
 * Answers whether a command of that name exists. `available` gets it as an argument and looks up
 * nothing itself, so the same filter works with the functions of the page and, in the test, with a
 * plain list of names.
 */
export type HasCommand = (name: string) => boolean;

/** The section as far as the program has what it describes; nothing when that leaves no item. */
export function available(section: Section | undefined, hasCommand: HasCommand): Section | undefined {
  // One check for the card and for its items, as both carry an optional `needs`. No name, or an
  // empty one, counts as fulfilled and `hasCommand` isn't asked.
  const exists = ({ needs }: { needs?: string }) => !needs || hasCommand(needs);
  // The card's own condition comes before the items and outranks them. If a card needs `open` and
  // one of its items needs `complete`, then a program with only `complete` gets nothing, though
  // that item alone would pass. The first half of the test covers a topic that has no card yet.
  if (!section || !exists(section)) return undefined;
  // Keeps the order and leaves the card's own list untouched. With `open` present and `complete`
  // absent, a card with one item that needs nothing and one that needs `complete` is left with the
  // first.
  const items = section.items.filter(exists);
  // The result is a copy with its own `items`, so the full card is still there for the next call.
  // A card whose items have all dropped out becomes undefined, not a heading above an empty list.
  // This can happen to a card without `needs` of its own when each of its items names an absent
  // command.
  return items.length ? { ...section, items } : undefined;
}

/**
 * Looks for a global function at the moment of the call, so the answer depends on what has been
 * put on `globalThis` by then. Asked while the modules are still loading, it would miss commands
 * that are added later. `Reflect.get` accepts any string and gives undefined for an unknown one.
 * The test for a function matters because browsers also expose elements as globals under their id,
 * and such an element must not pass for a command.
 */
const isOnThisPage: HasCommand = (name) => typeof Reflect.get(globalThis, name) === 'function';

/**
 * The cards to show, in the order of the tabs. It filters anew on each call and keeps no result,
 * so a command added since the last call brings its card with the next one. The order rests on the
 * keys of `TOPICS` being ordinary strings, which JavaScript lists as they were written; a key such
 * as `5` would jump to the front, as keys that look like whole numbers come first. The cast is
 * needed because `Object.keys` is typed as plain strings.
 */
export const availableCards = () =>
  (Object.keys(TOPICS) as Topic[]).flatMap((topic) => {
    // The cast turns the exact type of the literal into one where a card may be absent, which is
    // what `available` expects. Without it, strict type checks would refuse the lookup as soon as
    // `TOPICS` had a topic with no card in `CARDS`.
    const card = available((CARDS as Partial<Record<Topic, Section>>)[topic], isOnThisPage);
    // An empty array adds nothing to the result of `flatMap`, so a topic without a card leaves no
    // gap and callers needn't test for undefined. The key is added because a `Section` doesn't
    // know its own topic, and the modal needs it to find the label of the tab and to tell which
    // card the chosen tab belongs to.
    return card ? [{ ...card, topic }] : [];
  });
