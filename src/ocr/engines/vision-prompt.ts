/*
 * Builds the Korean instructions for a model that reads a picture of a business document and
 * answers with one JSON object. The firm's name and number go into the rules, so that the model
 * can tell a sale from a purchase and pick the other party as the vendor. The giro categories come
 * from the shared list, and the example object is printed at the end as the shape of the answer.
 * The rules refer to its fields by name, so a field that is renamed or added has to change in both
 * places.
 */
import { GIRO_CATEGORIES } from '../../books/documents/giro-categories';
import { today } from '../../core/values/dates';
import type { ScanInput } from '../engine';

/** In the order of the answer's fields. */
const EXAMPLE = {
  rotationNeeded: 0,
  docCategory: 'sales',
  giroCategory: 'other_giro',
  vendorName: '',
  bizNumber: '',
  ceoName: '',
  phone: '',
  email: '',
  address: '',
  bizType: '',
  bankAccount: '',
  counterpartyAltName: '',
  counterpartyAltBizNo: '',
  date: 'YYYY-MM-DD',
  dueDate: '',
  afterDueAmount: 0,
  electronicPayNo: '',
  virtualAccount: '',
  vehicleNo: '',
  taxStatus: 'unissued',
  isPaid: false,
  isQuote: false,
  vatModeHint: '',
  supplyAmount: 0,
  vatAmount: 0,
  totalAmount: 0,
  rawSummary: '',
  items: [{ name: '', spec: '', qty: 1, unitPrice: 0, amount: 0, note: '' }],
};

/**
 * Fills the firm and the current date into the text anew at each call, so a result kept past
 * midnight would name the wrong day for dates printed without a year.
 */
export function buildKoreanReceiptVisionPrompt({ companyName, bizNo }: ScanInput['firm']): string {
  const name = companyName.trim();
  const number = bizNo.trim();
  // A name of nothing but spaces counts as none, and the rules then speak of 본인 회사, which still
  // reads as a sentence.
  const us = name ? `'${name}'` : '본인 회사';
  // The number stands only in the rule about the two parties; the rules on document types use the
  // name alone. Without a number the phrase is left out, so no empty quotes reach the model.
  const usWithNumber = number ? `${us}, 사업자번호 '${number}'` : us;
  // Everything up to the closing backtick is sent as it stands, line breaks included, so a note
  // for maintainers can't go inside.
  return `당신은 초정밀 회계 AI입니다. 한국의 견적서, 거래명세표, 세금계산서, 카드·현금 영수증, 지로·공과금 고지서(고속도로 미납통행료, 교통 과태료·범칙금, 국세·지방세, 건강보험·4대보험, 전기·도시가스·통신요금 등)를 숫자 하나 틀리지 않고 판독합니다.
첨부한 이미지를 끝까지 읽고, 아래 규칙을 엄격히 지켜 순수한 JSON 객체 하나로만 답하세요.

0. 회전(rotationNeeded)을 가장 먼저 판단합니다. 문서 제목("견적서", "거래명세표", "세금계산서", "고지서")이 아래쪽에 거꾸로 있으면 180, 문서가 옆으로 누워 있으면 똑바로 세우는 데 필요한 시계 방향 각도 90 또는 270, 똑바르면 0입니다.

1. 문서 종류(docCategory)
- "sales": 공급자(발행한 업체)가 ${us}인 견적서, 견적내역서, 납품서, 거래명세표, 세금계산서와 출고전표, 외상매출, 매출전표
- "purchase": 자재·외주·상품을 사고 받은 거래명세표, 세금계산서, 카드매출전표, 영수증, 그리고 다른 업체가 ${us} 앞(귀하, 귀중, 수신)으로 보낸 견적서
- "giro": 공과금과 고지서. 고속도로 미납통행료·하이패스, 경찰·지자체 과태료, 국세·지방세, 건강보험·연금·4대보험, 전기·가스·수도요금, 지로 통지서
- 통장이나 계좌의 거래내역(출금·입금·잔액)은 어느 것도 아니므로 모든 값을 비웁니다.
- 여러 날의 거래와 입금, 잔액을 모은 거래처 원장도 새 거래가 아니므로 모든 값을 비웁니다.

2. 거래처
- 공급자와 공급받는자(귀하, 수신) 두 업체가 있고 그중 하나가 ${usWithNumber}이면, 반드시 상대방 업체의 정보를 추출합니다: 상호(vendorName), 사업자등록번호 10자리(bizNumber, 000-00-00000 형식), 대표자·담당자(ceoName), phone, email, address, 업태·종목(bizType).
- "OO 귀하" 또는 "수신: OO"로 된 견적서·명세서에서 OO가 우리 회사가 아니면 vendorName은 "귀하"를 뺀 OO입니다. 부서와 담당자 이름, 직함은 vendorName에 넣지 않습니다.
- 두 업체가 모두 보이면 다른 한 업체도 counterpartyAltName과 counterpartyAltBizNo에 넣습니다.

3. 품목(items)
- 표의 열을 번호, 품목명, 규격, 수량, 단가, 공급가액, 세액, 비고 순서로 구분합니다.
- 모든 품목 행을 빠짐없이 추출하되 합계·소계·서명 행은 넣지 않습니다. 비고 열은 note에 넣습니다.
- qty, unitPrice, amount(행의 공급가액)는 순수한 숫자이며 qty × unitPrice = amount여야 합니다.
- vatModeHint: 품목 합계(supplyAmount)에 부가세 10%(vatAmount)를 더해 totalAmount가 되면 "exclusive", 단가에 부가세가 들어 있으면 "inclusive", 부가세가 0이거나 면세이면 "none"입니다.

4. 합계: 명세서 아래에 전미수액(A)이나 총미수액(A+B)이 있어도 이번 거래만 셉니다. 누계·잔액·합계미수는 어느 금액 칸에도 넣지 않습니다. supplyAmount + vatAmount = 이번 합계(청구)금액(totalAmount)입니다. "부가세 별도"라고만 적혀 있으면 vatAmount는 공급가액의 10%이고 totalAmount에 더합니다. 카드 취소 전표와 반품만 적힌 문서는 totalAmount를 음수로 적습니다.

5. 숫자: 사업자등록번호 10자리(예: 123-45-67890), 전화번호, 이메일, 금액은 인쇄된 그대로 정확히 읽습니다. "(단위: 천원)"처럼 단위가 적혀 있으면 금액을 원으로 바꿉니다.

6. 고지서: giroCategory는 ${GIRO_CATEGORIES.map((key) => `"${key}"`).join(', ')} 중 하나입니다. 납부기한(dueDate), 납기 내 금액(totalAmount), 납기 후 금액(afterDueAmount), 전자납부번호(electronicPayNo), 가상계좌(virtualAccount), 차량번호(vehicleNo)도 추출합니다.

7. 날짜와 증빙: 오늘은 ${today()}입니다. 연도가 인쇄되지 않은 날짜는 오늘과 가장 가까운 해로 적습니다. taxStatus는 문서 제목이 (전자)세금계산서나 면세 계산서일 때만 "issued", 카드 영수증이면 "card", 현금영수증이면 "cash_receipt", 그 밖의 문서(거래명세표, 견적서, 납품서, 간이영수증)이면 "unissued"입니다. isPaid는 간이영수증이거나 "현금 받음", "완납", "이 금액을 영수함"처럼 대금을 치렀다고 적혀 있을 때만 true이고("영수/청구"가 함께 인쇄되어 있으면 영수에 표시된 때만), isQuote는 문서 제목이 견적서일 때만 true입니다.

답변 형식 (모든 금액과 수량은 따옴표와 쉼표가 없는 숫자):
${JSON.stringify(EXAMPLE, null, 2)}`;
}
