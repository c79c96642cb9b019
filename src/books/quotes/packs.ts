/** The vocabulary of ten trades: title tags of jobs, quick quote items and quick checklist steps. */
import type { WorkItem } from '../work-items';
import { DEFAULT_WORK_ITEMS } from '../work-kinds';

/**
 * Caption and item name are kept apart because the name is often longer or worded otherwise: the
 * button "+전면간판" writes "전면 채널간판" into the row. Neither is derived from the other, so a preset
 * that is renamed needs both strings changed.
 */
export interface QuotePreset {
  /** The button's caption; begins with "+". */
  label: string;
  /** The item name that the button writes into a row. */
  name: string;
  /**
   * The type lets a preset have no price, by an empty string that differs from 0. Whoever reckons
   * with it has to handle both kinds: Number('') gives 0, but adding '' to a number joins them as
   * text.
   */
  price: number | '';
}

/**
 * One trade's whole vocabulary. The lists are readonly, because a pack is a module-level object
 * that all its readers share: sorting or pushing in place would change it for the others. That
 * holds for the compiler alone, as the arrays aren't frozen at run time. Whoever wants a list to
 * edit has to copy it first, and its entries too if they are changed.
 */
export interface IndustryPack {
  /**
   * Text to be shown, with an emoji in front. Packs are looked up by their key in INDUSTRY_PACKS
   * and not by this title, so it can be reworded without breaking findPack.
   */
  title: string;
  /**
   * The signage pack points to DEFAULT_WORK_ITEMS itself, not to a copy, so a change to those
   * defaults changes that pack too. The other nine spell out their own items. Their ids carry a
   * part for the pack, as in "wi_fd_1" or "wi_ins_1", while the general pack has plain "wi_1" to
   * "wi_6". No id occurs twice among these nine, and within each of them no colour does. The type
   * checks neither, so a new item needs a look at its neighbours.
   */
  workItems: readonly WorkItem[];
  /**
   * Discounts stand among the goods, such as "+할인/조정" in the general pack, and have no mark that
   * sets them apart. A preset doesn't say that its price is to be taken off; the minus sign has to
   * come with the price that is entered in the row.
   */
  quotePresets: readonly QuotePreset[];
  /**
   * Plain strings without an id, so the wording is all that tells one step from another, and a
   * reworded step is a different one to whoever compares them. The order carries meaning: the
   * signage steps run from the approval of the draft through production and installation to the
   * tax invoice.
   */
  subtaskPresets: readonly string[];
}

/**
 * "satisfies" checks that each pack has all four fields but keeps the ten keys as literal names.
 * With a type annotation of Record<string, IndustryPack> instead, PackKey would widen to string,
 * and a misspelt key would compile. A new trade needs just an entry here, since PackKey and
 * findPack follow from the object. Renaming a key is another matter: a string that still has the
 * old name gets undefined from findPack.
 */
export const INDUSTRY_PACKS = {
  signage: {
    title: '🪧 간판·옥외광고·실사시공',
    workItems: DEFAULT_WORK_ITEMS,
    quotePresets: [
      { label: '+전면간판', name: '전면 채널간판', price: '' },
      { label: '+돌출간판', name: '돌출간판', price: '' },
      { label: '+실사/시트', name: '실사출력/시트', price: '' },
      { label: '+어닝/갈바', name: '어닝/갈바프레임', price: '' },
      { label: '+실내사인', name: '아크릴/실내사인', price: '' },
      { label: '+크레인', name: '크레인/장비임대', price: '' },
      { label: '+시공/철거', name: '시공/철거비', price: '' },
    ],
    subtaskPresets: ['시안 컨펌', '출력/제작 발주', '크레인/장비 배차', '현장 시공 완료', '세금계산서 발행'],
  },
  field: {
    title: '🛠️ 인테리어·설비·제작',
    workItems: [
      { id: 'wi_fd_1', icon: '📐', name: '방문실측/견적', color: '#0ea5e9' },
      { id: 'wi_fd_2', icon: '🎨', name: '설계/자재선정', color: '#8b5cf6' },
      { id: 'wi_fd_3', icon: '🔨', name: '제작/가공진행', color: '#10b981' },
      { id: 'wi_fd_4', icon: '🏗️', name: '설치/시공작업', color: '#f59e0b' },
      { id: 'wi_fd_5', icon: '🔧', name: 'A/S·사후점검', color: '#ef4444' },
      { id: 'wi_fd_6', icon: '💰', name: '수금/정산완료', color: '#3b82f6' },
    ],
    quotePresets: [
      { label: '+기본제작/작업', name: '기본 제작/작업', price: '' },
      { label: '+자재/물품비', name: '자재/물품비', price: '' },
      { label: '+설치/작업비', name: '설치/작업비', price: '' },
      { label: '+장비/운송비', name: '장비/운송비', price: '' },
      { label: '+부대/기타비용', name: '부대/기타비용', price: '' },
    ],
    subtaskPresets: [
      '방문 실측 및 견적서 발송',
      '자재 발주 및 준비 완료',
      '현장 설치/작업 완료',
      '완료 사진 촬영 및 검수',
      '잔금 수금 및 세금계산서 발행',
    ],
  },
  general: {
    title: '🏢 일반·사무·용역',
    workItems: [
      { id: 'wi_1', icon: '📌', name: '중요업무', color: '#0ea5e9' },
      { id: 'wi_2', icon: '🤝', name: '미팅/약속', color: '#8b5cf6' },
      { id: 'wi_3', icon: '📋', name: '프로젝트/작업', color: '#10b981' },
      { id: 'wi_4', icon: '📞', name: '전화/방문', color: '#f59e0b' },
      { id: 'wi_5', icon: '💰', name: '결제/정산', color: '#3b82f6' },
      { id: 'wi_6', icon: '🎉', name: '개인/기념일', color: '#ec4899' },
    ],
    quotePresets: [
      { label: '+기본항목', name: '기본 항목', price: '' },
      { label: '+서비스/용역', name: '서비스/용역', price: '' },
      { label: '+상품/품목', name: '상품/품목', price: '' },
      { label: '+유지/관리비', name: '유지보수/관리비', price: '' },
      { label: '+수수료/부대비', name: '수수료/부대비용', price: '' },
      { label: '+할인/조정', name: '할인/조정', price: '' },
    ],
    subtaskPresets: ['자료 준비', '담당자 연락', '일정 최종확인', '진행 완료', '정산/영수증 처리'],
  },
  insurance: {
    title: '🛡️ 보험·재무설계·영업(FC)',
    workItems: [
      { id: 'wi_ins_1', icon: '📋', name: '보장분석/설계', color: '#0ea5e9' },
      { id: 'wi_ins_2', icon: '✍️', name: '가입상담/청약', color: '#10b981' },
      { id: 'wi_ins_3', icon: '🏥', name: '보험금청구대행', color: '#f59e0b' },
      { id: 'wi_ins_4', icon: '💝', name: '기존고객케어/안부', color: '#ec4899' },
      { id: 'wi_ins_5', icon: '🔄', name: '만기/갱신/실효관리', color: '#8b5cf6' },
      { id: 'wi_ins_6', icon: '📞', name: '가망고객발굴(TA)', color: '#3b82f6' },
    ],
    quotePresets: [
      { label: '+종합/건강보험', name: '종합/건강보험 월납설계', price: '' },
      { label: '+실손의료비', name: '실손의료비보험', price: '' },
      { label: '+암/뇌/심장3대진단', name: '3대진단비(암·뇌·심장) 보강', price: '' },
      { label: '+운전자/자동차', name: '운전자/자동차보험', price: '' },
      { label: '+연금/저축/종신', name: '연금/저축/종신보험', price: '' },
      { label: '+화재/배상책임', name: '주택/사업장 화재·배상책임', price: '' },
      { label: '+자녀/태아보험', name: '어린이/태아보험 설계', price: '' },
    ],
    subtaskPresets: [
      '기존 증권수령 및 보장분석',
      '맞춤 가입설계서 발송',
      '청약서 자필서명/모바일청약',
      '완전판매 모니터링(해피콜) 안내',
      '보험금 청구서류 접수완료',
      '증권 전달 및 기념일 등록',
    ],
  },
  education: {
    title: '📚 학습지·방문학습·학원·과외',
    workItems: [
      { id: 'wi_edu_1', icon: '✏️', name: '정기방문/수업', color: '#ec4899' },
      { id: 'wi_edu_2', icon: '📞', name: '학부모상담/피드백', color: '#8b5cf6' },
      { id: 'wi_edu_3', icon: '📝', name: '진단/레벨테스트', color: '#0ea5e9' },
      { id: 'wi_edu_4', icon: '📦', name: '교재배부/진도점검', color: '#10b981' },
      { id: 'wi_edu_5', icon: '💳', name: '회비/수강료수납', color: '#f59e0b' },
      { id: 'wi_edu_6', icon: '🌟', name: '신규체험/입회상담', color: '#3b82f6' },
    ],
    quotePresets: [
      { label: '+월정기학습비', name: '월 정기 학습회비', price: '' },
      { label: '+스마트/화상학습', name: '스마트패드/화상 관리학습', price: '' },
      { label: '+전집/도서패키지', name: '필독 전집/도서 패키지', price: '' },
      { label: '+교재/교구비', name: '단계별 교재/교구비', price: '' },
      { label: '+특강/보충수업', name: '방학특강/심화수업료', price: '' },
      { label: '+형제/다자녀할인', name: '형제·다자녀/약정 할인', price: '' },
    ],
    subtaskPresets: [
      '지난주 숙제 및 진도 점검',
      '오늘 핵심 학습지도 완료',
      '다음주 숙제 및 목표 부여',
      '학부모님 학습피드백 연락',
      '이달의 신규 교재/교구 전달',
      '월 수강료/회비 결제 확인',
    ],
  },
  realestate: {
    title: '🏠 부동산·공인중개·분양',
    workItems: [
      { id: 'wi_re_1', icon: '🏠', name: '매물투어/임장', color: '#0ea5e9' },
      { id: 'wi_re_2', icon: '✍️', name: '계약서작성/가계약', color: '#10b981' },
      { id: 'wi_re_3', icon: '💰', name: '중도금/잔금일정', color: '#f59e0b' },
      { id: 'wi_re_4', icon: '📸', name: '매물접수/현장촬영', color: '#8b5cf6' },
      { id: 'wi_re_5', icon: '🔑', name: '입주/퇴실정산', color: '#3b82f6' },
      { id: 'wi_re_6', icon: '📞', name: '매도·임대인브리핑', color: '#ec4899' },
    ],
    quotePresets: [
      { label: '+매매/전세보증금', name: '매매대금 / 전세보증금', price: '' },
      { label: '+계약금(10%)', name: '계약금 (10%)', price: '' },
      { label: '+중개보수(수수료)', name: '법정 중개보수(수수료)', price: '' },
      { label: '+월차임/관리비', name: '월세 / 관리비 예치금', price: '' },
      { label: '+청소/원상복구비', name: '입주청소 / 수리비 정산', price: '' },
    ],
    subtaskPresets: [
      '등기부등본 권리관계 확인',
      '건축물대장 및 토지이용 확인',
      '특약사항 양측 조율 완료',
      '계약금 입금 및 영수증 교부',
      '실거래신고 및 확정일자 안내',
      '관리비·공과금 정산 및 열쇠인계',
    ],
  },
  beauty: {
    title: '💇 뷰티·네일·PT·예약샵',
    workItems: [
      { id: 'wi_bt_1', icon: '💇', name: '시술/수업예약', color: '#ec4899' },
      { id: 'wi_bt_2', icon: '🎟️', name: '회원권/정기권등록', color: '#8b5cf6' },
      { id: 'wi_bt_3', icon: '💬', name: '사전상담/리터치', color: '#0ea5e9' },
      { id: 'wi_bt_4', icon: '🧴', name: '제품판매/픽업', color: '#10b981' },
      { id: 'wi_bt_5', icon: '🔔', name: '노쇼방지리마인드', color: '#f59e0b' },
      { id: 'wi_bt_6', icon: '🧹', name: '매장/재고관리', color: '#3b82f6' },
    ],
    quotePresets: [
      { label: '+기본시술/수업', name: '기본 시술 / 1:1 레슨', price: '' },
      { label: '+프리미엄코스', name: '프리미엄 집중케어 코스', price: '' },
      { label: '+정기회원권(횟수권)', name: '정기 회원권 / 횟수권 등록', price: '' },
      { label: '+추가옵션/영양', name: '추가 옵션 / 스페셜 케어', price: '' },
      { label: '+홈케어제품', name: '전용 홈케어 제품', price: '' },
      { label: '+회원/첫방문할인', name: 'VIP 회원 / 첫방문 할인', price: '' },
    ],
    subtaskPresets: [
      '예약 전날 알림문자 발송',
      '방문 상담 및 고객차트 기록',
      '시술/수업 진행 완료',
      '사후 관리법 안내문자 발송',
      '회원권 차감 및 잔여횟수 안내',
      '다음 예약일정 확정',
    ],
  },
  medical: {
    title: '🏥 병원·의원·방문케어',
    workItems: [
      { id: 'wi_md_1', icon: '🩺', name: '진료/방문케어', color: '#10b981' },
      { id: 'wi_md_2', icon: '📋', name: '초진상담/정밀검사', color: '#0ea5e9' },
      { id: 'wi_md_3', icon: '💊', name: '처방/경과모니터링', color: '#8b5cf6' },
      { id: 'wi_md_4', icon: '🔄', name: '정기검진/리콜안내', color: '#f59e0b' },
      { id: 'wi_md_5', icon: '📄', name: '제증명/서류발급', color: '#3b82f6' },
      { id: 'wi_md_6', icon: '💝', name: '해피콜/사후관리', color: '#ec4899' },
    ],
    quotePresets: [
      { label: '+기본진료/케어비', name: '기본 진료 / 방문케어비', price: '' },
      { label: '+정밀검사/진단비', name: '정밀 검사 / 진단비', price: '' },
      { label: '+비급여집중치료', name: '비급여 집중치료 프로그램', price: '' },
      { label: '+약제/보조기구', name: '처방 약제 / 의료보조기구', price: '' },
      { label: '+제증명/서류비', name: '진단서·제증명 서류발급비', price: '' },
    ],
    subtaskPresets: [
      '사전 문진표 및 이력 확인',
      '진료/방문케어 실시 완료',
      '주의사항 및 복약 지도',
      '실손보험 청구용 서류 발급',
      '경과 확인 해피콜 완료',
      '차기 정기검진 예약',
    ],
  },
  commerce: {
    title: '🛍️ 도소매·유통·쇼핑몰',
    workItems: [
      { id: 'wi_cm_1', icon: '📦', name: '출고/배송일정', color: '#0ea5e9' },
      { id: 'wi_cm_2', icon: '🛒', name: '발주/입고검수', color: '#10b981' },
      { id: 'wi_cm_3', icon: '🤝', name: '거래처납품/미팅', color: '#8b5cf6' },
      { id: 'wi_cm_4', icon: '🔄', name: '교환/반품/CS', color: '#f59e0b' },
      { id: 'wi_cm_5', icon: '💰', name: '월말마감/정산', color: '#3b82f6' },
      { id: 'wi_cm_6', icon: '🎉', name: '기획전/프로모션', color: '#ec4899' },
    ],
    quotePresets: [
      { label: '+기본상품', name: '기본 상품', price: '' },
      { label: '+옵션/추가상품', name: '옵션/추가 상품', price: '' },
      { label: '+세트/패키지', name: '세트/패키지 구성', price: '' },
      { label: '+배송/물류비', name: '배송/물류비', price: '' },
      { label: '+할인/프로모션', name: '할인/프로모션', price: '' },
    ],
    subtaskPresets: [
      '재고 수량 및 납기 확인',
      '발주서/견적서 발송',
      '포장 및 송장 출력 완료',
      '출고/납품 완료',
      '거래명세서 및 세금계산서 발행',
    ],
  },
  agency: {
    title: '💻 IT·디자인·세무·전문직',
    workItems: [
      { id: 'wi_ag_1', icon: '💡', name: '기획/착수미팅', color: '#0ea5e9' },
      { id: 'wi_ag_2', icon: '🎨', name: '디자인/제작/개발', color: '#8b5cf6' },
      { id: 'wi_ag_3', icon: '🔍', name: '검수/수정피드백', color: '#f59e0b' },
      { id: 'wi_ag_4', icon: '🚀', name: '최종납품/오픈', color: '#10b981' },
      { id: 'wi_ag_5', icon: '🧾', name: '월기장/신고/자문', color: '#3b82f6' },
      { id: 'wi_ag_6', icon: '🔧', name: '유지보수/정기점검', color: '#ec4899' },
    ],
    quotePresets: [
      { label: '+기획/설계', name: '기획/설계비', price: '' },
      { label: '+디자인/제작', name: '디자인/제작비', price: '' },
      { label: '+개발/구축', name: '개발/구축비', price: '' },
      { label: '+유지보수/기장료', name: '월 유지보수/자문/기장료', price: '' },
      { label: '+광고/라이선스', name: '광고/서버/라이선스비', price: '' },
    ],
    subtaskPresets: [
      '요구사항 및 자료 수령',
      '계약금 입금 확인',
      '1차 시안/중간보고 발송',
      '피드백 반영 및 최종 검수',
      '잔금 정산 및 세금계산서 발행',
    ],
  },
} satisfies Record<string, IndustryPack>;

/**
 * Derived from the object, so it can't drift from the packs that exist. It suits keys that are
 * written in code, where a wrong one fails to compile. A key that arrives as a plain string at run
 * time has to go through findPack, because a cast to this type checks nothing.
 */
export type PackKey = keyof typeof INDUSTRY_PACKS;

/**
 * Gives undefined for a key without a pack, which includes a different case such as "Signage". The
 * check for an own property matters: a plain lookup of "constructor" or "toString" would find what
 * objects inherit and return a function as if it were a pack. The cast is justified by that check
 * alone, so the two belong together. What comes back is the shared pack and not a copy.
 */
export const findPack = (key: string): IndustryPack | undefined =>
  Object.hasOwn(INDUSTRY_PACKS, key) ? INDUSTRY_PACKS[key as PackKey] : undefined;
