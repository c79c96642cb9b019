/** The words of the trade, by which goods and work are told from a party's name. */

const anyOf = (words: string) => `(?:${words.trim().split(/\s+/).join('|')})`;

const PRODUCT_STARTER_REGEX = new RegExp(
  `^${anyOf(`
    포맥스 현수막 배너 실사 실사출력 시트 시트지 시트컷팅 시트커팅 시트스카시 컷팅 커팅 스카시 고무스카시 아크릴 채널
    채널간판 전면간판 돌출간판 돌출 간판 어닝 갈바 갈바간판 플렉스 텐트천 유포지 켈지 썬팅 선팅 안개시트 유리시트
    명함 전단지 스티커 봉투 카다로그 브로슈어 포스터 현판 명패 문패 표찰 표지판 안내판 네온 네온사인
    사인물 (?:안내|유도|층별|종합|방향|주차|실내|실외|옥외|내부|외부|벽면|천장|천정|돌출|행잉|도어|윈도우?|아크릴|채널|LED)사인물?
    (?:메뉴|사인|웰컴|폼)보드 파사드 포토존 백월 POP 액자 글자
    엘이디 LED 엘이디바 LED바 LED등 잔넬 후렉스 천막 차양 선팅 조명 안정기 SMPS 타공 타공시트 래핑 랩핑 차량랩핑 시공 철거 시공비 철거비 출장 출장비
    수리 보수 교체 판갈이 천갈이 디자인 시안 로고 출력 인쇄 제작 설치 다보 족자 어깨띠 피켓 등신대
    엑스배너 X배너 물통배너 에어간판 입간판 지주간판 옥상간판 어닝천갈이 메뉴판 가격표 배달 포장 단체주문
    도시락 케이터링 납품 용역 작업 작업비 공임 수수료 관리비 임대료 수강료 예약 상품 물품 자재 부품 소모품 유리 팻말 필름
    커튼 커텐 암막커튼 블라인드 롤블라인드 콤비블라인드 버티컬 롤스크린 캐노피 차양막 방풍막 비닐막 천막문
    전단 리플렛 리플릿 팜플렛 팸플릿 카탈로그 소책자 쿠폰 달력 주보 엽서 제본 코팅 약봉투 진료카드 청첩장 초대장 입장권 명찰 사원증 컵홀더 쇼핑백
    깃발 태극기 만국기 현수기 머리띠 상장 상패 감사패 공로패 트로피 판촉물 인쇄물
    붙박이장 신발장 수납장 진열장 진열대 파티션 칸막이 가벽
    (?:안전|계단|옥상|파이프|스텐)?난간 난간대 철계단 철문 방화문 스틸도어 [펜휀]스 (?:가설|방호)?울타리 가드레일 볼라드 방음벽 가림막 비가림막
    자전거보관대 파고라 데크 철골 트러스 (?:철|강)?구조물 잡철물?
    코킹 줄눈 발수 단열 조적 견출 타설 균열 크랙 (?:빗물|선)?물받이 선?홈통 배수로 정화조 되메우기 터파기
    A/?S 도배 목공 미장 도장 청소 입주청소 리모델링 누수 누전 결로 곰팡이 막힘 뚫음 뚫기 (?:추가|신축|증축|내부|외부|전기|설비|방수|목|타일|욕실|도장|인테리어|리모델링)?공사
  `)}$`,
  'i',
);

const SPEC_STARTER_REGEX = new RegExp(
  String.raw`^(?:\d+(?:\.\d+)?T|\d+\s*[*x×]\s*\d+|\d+(?:mm|cm|m|평|자|호|층|동)|${anyOf(
    '양면 단면 소형 대형 중형 특대 외부용 실내용 방수 무광 유광 백색 흑색 컬러 원형 사각',
  )})$`,
  'i',
);

const PRODUCT_ENDING = new RegExp(
  `${anyOf(`
    간판 현수막 배너 시트 시트지 스카시 포맥스 아크릴 실사 출력 컷팅 커팅 레터링 썬팅 선팅 명함 전단지 스티커 현판 명판 명패 문패 표찰
    표지판 안내판 메뉴판 게시판 전광판 판넬 채널 어닝 갈바 프레임 랩핑 래핑 시공 철거 보수 수리 교체 네온 조명 로고
  `)}$`,
);

const WORK_ON_SIGN = /^(?:간판|현수막|배너|시트지?|어닝|명함|메뉴판|안내판|입간판)([가-힣]+)$/;

export const BRANCH_SUFFIX_REGEX = new RegExp(
  `${anyOf(`
    점 지점 본점 지사 영업소 센터 학교 초등학교 중학교 고등학교 대학교 병원 의원 한의원 치과 약국 교회 성당
    사찰 군단 사단 여단 대대 연대 시청 군청 구청 도청 사업소 사업단 본부 읍사무소 면사무소 주민센터 복지관 체육관 박물관 미술관
    도서관 연구소 협회 조합 재단 공사 공단 보건소 교육청 소방서 경찰서 세무서 우체국
    관리사무소 관리소 관리단 대표회의 마을회 노인회 부녀회 청년회 번영회 상인회 자치회
    정비소 정비공장
  `)}$`,
);

/** 갈바, but not 대성간판, which is a firm's name. */
export const isProductWord = (word: string) => PRODUCT_STARTER_REGEX.test(word);

export function isProductOrSpecWord(typed: string): boolean {
  const word = typed.replace(/^[([+·-]+|[)\],.]+$/g, '').trim();
  if (!word || PRODUCT_STARTER_REGEX.test(word) || SPEC_STARTER_REGEX.test(word)) return true;
  // 간판청소
  const work = WORK_ON_SIGN.exec(word)?.[1];
  if (work && PRODUCT_STARTER_REGEX.test(work)) return true;
  // 누수공사 and 천장공사, but not 한빛공사
  const object = /^(.+)공사$/.exec(word)?.[1];
  if (object && (PRODUCT_STARTER_REGEX.test(object) || isPlace(object) || isMaterial(object))) return true;
  return PRODUCT_ENDING.test(word) && !BRANCH_SUFFIX_REGEX.test(word);
}

/** What is built in, or repaired. */
const MATERIAL = new RegExp(
  `^${anyOf(`
    타일 벽지 도배지 장판 마루 몰딩 합판 각재 석고보드 단열재 시멘트 모래 실리콘 본드 페인트 피스 공구 드릴 샷시 샤시 새시 창호 방충망
    전선 차단기 콘센트 스위치 등기구 전등 형광등 모듈 안정기 컨버터 SMPS 건전지 에어컨 도어락 문고리 배관 수전 변기 세면대 싱크대 보일러
    잉크 토너 원단 용지 인쇄용지 코팅지
    레미콘 콘크리트 철근 벽돌 골재 자갈 각관 [HI]빔 자동문 셔터 조명등 센서등
    [가-힣]{0,3}파이프 앵글 찬넬 철판 평철 환봉 [HICㄷ]?형강 강관 [가-힣]{0,3}볼트 너트 나사 나사못 앙카 용접봉 절단석 연마석
    이중창 고정창 시스템창 강마루 강화마루 원목마루 문선 전기선 상부장 하부장
  `)}$`,
);
export const isMaterial = (word: string) => MATERIAL.test(word);
const LAID = /^(?:장판|[가-힣]{0,2}마루|몰딩|샷시|샤시|새시|창호|싱크대|중문|문짝)$/;
/** Whoever lays or fits these is paid for work that is called so, as with 도배. */
export const isLaid = (word: string) => LAID.test(word);
const STOCK = new RegExp(
  `^${anyOf('시트 시트지 아크릴 아크릴판 포맥스 갈바 유포지 켈지 텐트천 플렉스 후렉스 (?:LED|엘이디)(?:바|모듈)? 안정기 SMPS (?:레일|매입|간접)?조명 유리 필름 [목부]?자재 부품 소모품')}$`,
  'i',
);
/** What a sign is made of is bought by the sheet or the roll, and sold by the same name. */
export const isStock = (word: string) => STOCK.test(word);
const SERVICE = new RegExp(
  `^${anyOf(`
    폐기물 사다리차 스카이 스카이차 크레인 크레인차 지게차 덤프 덤프트럭 펌프카 비계
    용달 용달비 용달차 화물 화물비 운반비 운임 장비 장비대 장비비 크레인비 스카이비 포크레인 굴삭기 굴착기 일용직 잡부 택배 퀵
    인건비 노무비 일당 노임 외주비 하도급비 용역비 품값 퀵비 택배비 톨비
  `)}$`,
);
/** What a job takes. The firm buys or hires it, and may charge for it as well. */
export const isSupply = (word: string) => isMaterial(word) || SERVICE.test(word);

const WORK = new RegExp(
  `${anyOf(`
    공사 시공 설치 교체 교환 수리 수선 보수 보강 점검 청소 세척 충전 갈이 제작 인쇄 제본 코팅 방수 도장 포장 용접 탐지 복구 제거 부착 도색 증설 증축
  `)}$`,
);
/** 가스충전, 누수탐지, 옥상방수. Firms are called so too: 한국방수. */
export const isWorkWord = (word: string) => WORK.test(word);

const ACT =
  /^(?:재|추가)?(?:설치|시공|교체|교환|철거|수리|보수|수선|보강|점검|청소|세척|제거|도색|랩핑|래핑|커팅|컷팅|제작|인쇄|제본|코팅|이전|이동|작업|공사|조립|마감|충전|납품)비?$/;
/** What is done with a thing: of "욕조 철거" and "키오스크 랩핑" the first word is no name. */
export const isAct = (word: string) => ACT.test(word);

const TRADES = '철거 목공 도장 도배 타일 전기 설비 방수 미장 용접 청소';
const SUPPLIER = new RegExp(
  `(?:(?:철물|철강|철재|강재|스틸|볼트|레이저|도금|절곡|건재|목재|공구|페인트|자재|타일|벽지|지물|조명|아크릴|중기)(?:점|소|상|사|상사|상회|상가|마트|나라|백화점)?|^${anyOf(
    '다이소 이마트 홈플러스 롯데마트 코스트코 쿠팡 편의점 문구점',
  )}|^${anyOf(`${TRADES} 폐기물 크레인 장비`)}(?:업체|업자|팀))$`,
);
/** 을지로조명, but not 조명 */
export const isSupplyShop = (word: string) =>
  SUPPLIER.test(word) && !isProductWord(word) && !isSupply(word) && !GOODS.test(word);
export const GOODS = /^(?:자재|부품|소모품|물품|상품|유리|필름)$/;
/** What signs are made of. Only a shop for 자재 sells it: "철물점 시트지" is stuck on its window. */
const SIGN_MATERIAL =
  /^(?:후렉스|플렉스|포맥스|아크릴|시트지?|LED(?:모듈|바)?|엘이디|SMPS|안정기|갈바|잔넬|텐트천|유포지|켈지)$/i;
const isGoodsAt = (shop: string, word: string) =>
  GOODS.test(word) || (shop.includes('자재') && SIGN_MATERIAL.test(word));
/** "철물점 페인트 3만원" was bought there, as long as the words name no sign and no work: "철물점 간판 교체". */
export const isBoughtAt = (shop: string, words: string) =>
  SUPPLIER.test(shop) &&
  !words
    .split(/\s+/)
    .some(
      (word) => word && isProductOrSpecWord(word) && !SPEC_STARTER_REGEX.test(word) && !isGoodsAt(shop, word),
    );

const COVERING = /(?:기와|슁글|강판|징크|패널|우레탄|에폭시|아스콘|몰탈|텍스|렉산|물받이)$/;
/** What roofs, floors and ceilings are made of. It is bought by the same name. */
export const isCovering = (word: string) => COVERING.test(word);

/** Where a sign hangs, or a room is done up. "화장실 표지판" is one thing, and no sign for a firm of that name. */
const PLACE = new RegExp(
  `^${anyOf(`
    현장 경비실 관리실 화장실 (?:지하|지상|옥외)?주차장 사무실 회의실 휴게실 탕비실 대기실 상담실 진료실 교실 강의실 기계실 전기실 창고 매장 카운터 로비 복도 현관 계단 계단실
    엘리베이터 승강기 에스컬레이터 비상구 옥상 지하 지하[0-9]층 [0-9]호점 지상 천장 바닥 외벽 내벽 벽면 벽체 벽 기둥 처마 용마루 종탑 슬라브 파라펫 옹벽 담장 담벼락 울타리 난간 테라스 베란다 건물 외관
    출입구 출입문 입구 출구 정문 후문 뒷문 앞문 옆문 대문 유리문 자동문 창문 유리창 창 전면 후면 측면 정면 앞면 뒷면 옆면 좌측 우측 상단 하단
    실내 실외 야외 내부 외부 안쪽 바깥쪽
    하수구 배수구 하수도 수도 주방 부엌 욕실 거실 안방 침실 작은방 큰방 서재 드레스룸 다용도실 발코니 현관문 방문 중문
    원룸 투룸 상가 빌라 주택 오피스텔 가게 점포 다세대 다가구 연립 (?:단독|전원|다세대|다가구|연립)주택 지붕 옥탑 옥탑방 아이방
  `)}(?:용|쪽)?$`,
);

export const isPlace = (word: string) => PLACE.test(word);

/** 대한출력 and 한양채널 make signs for other sign-makers; 현수막출력 and 전면채널 are work. */
export function mayNameMaker(word: string): boolean {
  const name = /^([가-힣]{2,})(?:출력|실사|채널|잔넬)$/.exec(word)?.[1];
  return name !== undefined && !isProductOrSpecWord(name) && !isPlace(name);
}

const BUSINESS_WORD = new RegExp(
  `^${anyOf(`
    매출 매입 매출처 매입처 거래 거래처 장부 원장 명세서 명세표 거래명세서 거래명세표 견적 견적서 계산서 세금계산서 영수증 청구서 내역
    미수 미수금 미지급 미지급금 외상 외상값 잔금 잔액 선금 선입금 선지급 선급금 선수금 계약금 중도금 착수금 입금 출금 수금 지급 송금
    이체 결제 현금 카드 통장 대금 자재 자재비 자재대 외주 외주비 하도급 하도급비 하청 입고 출고 일정 스케줄 달력 메모 포스트잇 사장 사장님 대표 대표님 원장님 실장님 소장님 점장님 사모님 직원 손님 고객 고객님 개인
  `)}$`,
);
/** 디저트카페 is as little a name as 카페. */
export const CAFE = '(?:디저트|브런치|베이커리|애견|키즈|북|만화|스터디|룸)?카페';
/** What a firm does, as it stands at the end of its name. */
export const FIRM_KIND = anyOf(`
    식당 ${CAFE} 커피 상사 상회 건설 치과 병원 의원 약국 학원 교회 마트 부동산 미용실 헤어샵? 네일샵? 산업 기업 전자 인테리어 호텔 펜션 유통 물산
    개발 테크 학교 유치원 어린이집 센터 업체 포차 분식 치킨 피자 호프 횟집 갈비 김밥 국밥 베이커리 노래방 세탁소 꽃집 공방 스튜디오 빌딩
    아파트 철강 목재 공업 기획 정비 모터스 주유소 모텔 성당 은행 조합 협회 광고 광고사 철물 공인중개사 중개사 중개사무소 중개 물류 안경 컴퍼니 주식회사 유한회사 법무법인 세무법인 회계법인
  `);
const IS_FIRM_KIND = new RegExp(`^${FIRM_KIND}$`);
export const isFirmKind = (word: string) => IS_FIRM_KIND.test(word);

export const isBookWord = (word: string) => BUSINESS_WORD.test(word);

/** A word that many firms have in their names, so that it stands for none of them. */
export const isCommonWord = (word: string) =>
  isBookWord(word) || isFirmKind(word) || isProductWord(word) || isSupply(word);

/** What a sign is made of, and what is cleaned, moved or connected at the customer's. Neither tells whose it is. */
const THING = new RegExp(
  `^${anyOf(`
    원목 나무 편백 편백나무 철제 철판 고철 금속 스텐 스텐레스 스테인레스 스테인리스 알루미늄 황동 신주 동판 대리석 고무 플라스틱
    환풍기 환기팬 (?:주방)?후드 덕트 공조기 실외기 냉난방기 온풍기 난방기 선풍기 히터 제습기 공기청정기 정수기 냉장고 세탁기 건조기
    (?:고정|이동|전동)식 전기 설비 배선 조적 보양 식기세척기 가스레인지 인덕션 비데 온수기 CCTV 씨씨티비 인터폰 물탱크 정화조
  `)}$`,
  'i',
);

/** Goods, a place, a kind of firm, a word of the books: nobody is called that. */
export const isNobody = (word: string) => isCommonWord(word) || isPlace(word) || THING.test(word);

/** 김목수, 동네목수, 박반장: whom a firm hires by the day. */
export const HIRED_PERSON = /^[가-힣]{1,3}(?:목수|반장|기사|도배사|타일공|조공|잡부)님?$/;
/** Whom a job takes, by the day or by the head. */
export const WORKERS =
  '목수|도배사|전기기사|인부|일꾼|(?:타일|미장|용접|도장|배관|전기|설비|방수|페인트|철근|형틀|비계|조적|조|기)공';
const WORKER = new RegExp(`^(?:잡부|일용직?|인력|${WORKERS})$`);
export const isWorker = (word: string) => WORKER.test(word);
const IS_TRADE = new RegExp(`^${anyOf(TRADES)}$`);
export const isTrade = (word: string) => IS_TRADE.test(word);
/** "미장 김반장", "최목수 목공", "도배 이씨": who does the work, and not for whom it is done. */
export function isTradesmanAlone(words: string): boolean {
  const said = words.trim().split(/\s+/);
  const isHe = (word: string, at: number) => HIRED_PERSON.test(word) || (at > 0 && /^[가-힣]씨$/.test(word));
  return said.some(isHe) && said.every((word, at) => isHe(word, at) || isTrade(word));
}

/** 박사장, 김실장님 */
export const PERSON = /^[가-힣]{1,3}(?:사장|대표|실장|소장|부장|과장|팀장|원장|이사|점장|반장|기사|목수)님?$/;
