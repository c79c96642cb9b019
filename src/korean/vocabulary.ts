/**
 * The words of the trade. Each stands here once, with all that it means; `isWordFor` tells whether a word has a
 * meaning, and `wordsFor` makes a pattern of all that have it.
 */
import { oneOf } from './text';

export type Meaning =
  // ---- what a customer has made or done
  /** It names what is billed, a thing or work, and so begins an item: 현수막, 도배. */
  | 'sold'
  /** Whatever ends so is sold as well: 아크릴간판. */
  | 'soldAtEnd'
  /** Ten of it are ordered as "배너 10", where "현수막 90" and "도배 32" say how large it is. */
  | 'byPiece'
  /** What tells goods of one name apart: their colour, their side. */
  | 'trait'
  /** What is done with a thing: of "욕조 철거" the first word is no name. */
  | 'act'
  /** Whatever ends so is work: 가스충전, 옥상방수. Firms are called so too. */
  | 'workAtEnd'
  /** A craft, whose men are hired by its name: 목공, 미장. */
  | 'craft'
  /** What a day is reserved for: 시공, 방문, 미팅. */
  | 'appointment'
  /** Somebody is away then. */
  | 'dayOff'
  // ---- what a job takes
  /** It is built in, or repaired. */
  | 'material'
  /** Whoever lays or fits it is paid for work that is called so, as with 도배. */
  | 'laid'
  /** Signs are made of it. It is bought by the sheet or the roll, and sold by the same name. */
  | 'stock'
  /** Any job may take it, so that it names none of them. */
  | 'anyJob'
  /** Goods of any kind: 자재, 부품. */
  | 'goods'
  /** A machine, a van or a courier, which come with their driver, the rubbish that they take away, and what that costs. */
  | 'hired'
  /** Of these, what is paid by the day, where a courier is paid by the trip. */
  | 'byDay'
  /** What work costs. A client pays it for a job, and the firm pays it to its men. */
  | 'labour'
  /** What only the firm pays, to its own people. */
  | 'wage'
  /** Who is hired by the day. */
  | 'worker'
  /** Work that is given to another firm, and what that costs. */
  | 'outsourced'
  /** What the material for a job costs. */
  | 'materialCost'
  /** A machine or a room is had for a time, and what that costs. */
  | 'rent'
  /** What the firm itself has to pay: no customer is billed for it. */
  | 'ownBill'
  /** The firm pays it each month or each year on its day, and so owes nothing until then: 급여, 월세. */
  | 'regular'
  /** Of these bills an owner asks for all of a kind: 이번 달 기름값. */
  | 'fuel'
  | 'meal'
  | 'road'
  /** There is no VAT in it that could be claimed back. */
  | 'untaxed'
  /** Money that is a present: whoever is named gets it, and buys nothing. */
  | 'given'
  // ---- who and where
  /** Where a sign hangs, or a room is done up. */
  | 'place'
  /** What a firm does, as it stands at the end of its name. */
  | 'firm'
  /** Whoever passes buys something there, or is treated: so may the people of the firm. */
  | 'retail'
  /** Such a firm may sell material or hire out machines; a 분식 or an 약국 doesn't. */
  | 'trader'
  /** Branches, offices and associations are called so at their end. */
  | 'branch'
  /** What a sign is made of, and what is cleaned, moved or connected at the customer's. Neither tells whose it is. */
  | 'thing'
  /** It points to whoever was spoken of. */
  | 'pointer'
  /** A word of the books or the office: nobody is called so. */
  | 'office'
  // ---- money
  /** A part of the price that comes before the work is done. */
  | 'deposit'
  /** The books call so what a client has paid in advance. */
  | 'advanceIn'
  /** And so what the firm has. */
  | 'advanceOut'
  /** What is billed for a part of the work once it is done. */
  | 'stage'
  /** What is left of a price, or open on an account. */
  | 'rest'
  /** A client hasn't paid it yet. */
  | 'owed'
  /** Sold or bought, and not paid yet. */
  | 'credit'
  /** So a note says that a price isn't paid yet. */
  | 'unpaid'
  /** The firm hasn't paid it yet. */
  | 'owedByUs'
  /** Nobody has agreed yet on what is called so. */
  | 'unsettled'
  /** What is taken off a price. */
  | 'discount'
  /** Nobody will pay it any more. */
  | 'lost'
  // ---- what is done, as a noun that takes 하다 or 되다
  | 'receive'
  /** All of the price is received. */
  | 'receiveAll'
  | 'pay'
  /** Money moves so, whoever sends it. */
  | 'transfer'
  /** It is handed over so. */
  | 'means'
  /** Coins and notes. */
  | 'cash'
  /** Money or goods have come: so a note ends, and so 받았어 begins. */
  | 'came'
  | 'refund'
  | 'sell'
  | 'buy'
  /** The order doesn't hold any more. */
  | 'callOff';

/**
 * Words joined by = say the same, or are spellings of one word: in any sentence one may stand for the other. A word may be
 * a pattern.
 */
const ROWS: readonly [meanings: readonly Meaning[], words: string][] = [
  // ---- goods and work
  [
    ['sold'],
    `
      실사출력 시트컷팅=시트커팅 시트스카시 고무스카시 채널간판 전면간판 돌출간판 돌출 갈바간판 안개시트 유리시트 파사드 백월 차양 타공 타공시트
      차량랩핑=차량래핑 시공비 철거비 출장 출장비 판갈이 천갈이 디자인 시안 어닝천갈이 배달 단체주문 케이터링 작업비 공임 수수료 관리비 수강료
      커튼=커텐 암막커튼=암막커텐 버티컬 캐노피 차양막 방풍막 비닐막 천막문 양식(?!당) 붙박이장 신발장 수납장 칸막이 가벽 조리대 젠다이
      아트월 우물천장 (?:안전|계단|옥상|파이프|스텐)난간 난간대 철계단 펜스=휀스 (?:가설|방호)울타리 가드레일 방음벽 가림막 비가림막
      파고라 데크 철골 트러스 (?:철|강)?구조물 잡철물? 코킹 발수 단열 방음 흡음 견출 타설 균열 크랙 (?:빗물|선)?물받이 선?홈통
      배수로 되메우기 터파기 A/?S 입주청소 잔넬 조적 정화조 용역 리모델링 리뉴얼 누수 누전 결로 곰팡이 막힘 뚫음=뚫기
      (?:추가|신축|증축|내부|외부|전기|설비|방수|목|타일|욕실|도장|인테리어|리모델링)공사
    `,
  ],
  [
    ['sold', 'byPiece'],
    `
      네온사인 사인물
      (?:안내|유도|층별|종합|방향|주차|실내|실외|옥외|내부|외부|벽면|천장|천정|돌출|행잉|도어|윈도우?|아크릴|채널|LED)사인물? 포토존
      천막 블라인드 롤블라인드 콤비블라인드 롤스크린 진열장 진열대 파티션 화장대 봉투 수납함 꽂이 자전거보관대 볼라드 스틸도어 방화문 철문
      폴딩도어 LED등 POP (?:메뉴|사인|웰컴|폼)보드 다보 현수기 글자 카탈로그=카다로그 브로슈어 포스터 액자 족자 어깨띠 피켓 등신대
      엑스배너=X배너 물통배너 에어간판 입간판 지주간판 옥상간판 가격표 도시락 팻말 전단 리플렛=리플릿 팜플렛=팸플릿 소책자 쿠폰 주보 엽서
      약봉투 진료카드 청첩장 초대장 입장권 명찰 사원증 컵홀더 쇼핑백 깃발 태극기 만국기 머리띠 상장 상패 감사패 공로패 트로피 판촉물 인쇄물
      안내문 이름표 꼬리표 라벨 푯말 고무인 달력
    `,
  ],
  [['sold', 'trait'], '양면 단면 소형 대형 중형 특대 외부용 실내용 무광 유광 백색 흑색 컬러 원형 사각'],
  [['trait'], '투명 반투명 불투명 적색 청색 녹색 회색 은색 금색 먹색 화이트 블랙 헤어라인 우드 월넛'],
  [['sold', 'soldAtEnd'], '현수막 실사 스카시 채널 어닝 썬팅=선팅 네온 로고 레터링 판넬 프레임'],
  [
    ['sold', 'soldAtEnd', 'byPiece'],
    '배너 간판 명함 전단지 스티커 현판 명패 문패 표찰 표지판 안내판 메뉴판 명판 게시판 전광판',
  ],
  [['sold', 'soldAtEnd', 'appointment'], '출력'],
  [['sold', 'soldAtEnd', 'act', 'workAtEnd', 'appointment'], '시공 수리 제작 설치 점검'],
  [['sold', 'soldAtEnd', 'act', 'workAtEnd'], '보수 교체'],
  [['sold', 'soldAtEnd', 'act', 'workAtEnd', 'craft', 'appointment'], '철거'],
  [['sold', 'act', 'sell'], '납품'],
  [['sold', 'act', 'workAtEnd'], '인쇄 제본 코팅 컷팅=커팅 래핑=랩핑'],
  [['sold', 'act'], '작업'],
  [['sold', 'act', 'workAtEnd', 'craft'], '청소'],
  [['sold', 'act', 'workAtEnd', 'branch'], '공사'],
  [['sold', 'workAtEnd', 'craft'], '도장 포장 도배 목공 미장 방수'],
  [['workAtEnd', 'craft'], '용접'],
  // 이전 일정 and 월 마감 are no work.
  [['act'], '이전 이동 조립 마감'],
  [
    ['act', 'workAtEnd'],
    '교환 수선 보강 세척 충전 제거 수거 도색 갈이 탐지 복구 원상복구 부착 증설 증축 확장',
  ],
  [['craft', 'thing'], '전기 설비'],
  [['appointment'], '착공 미팅 실측 상담 회의'],
  [['dayOff'], '연차 월차 반차 휴가 병가 휴무 조퇴'],

  // ---- what a job takes
  [
    ['material'],
    `
      벽지=도배지 마루 합판 각재 철재 강재 석고보드 단열재 시멘트 모래 실리콘 본드 페인트 피스 공구 드릴 방충망 전선 차단기 콘센트 스위치 등기구
      전등 형광등 전구 타이머 모듈 컨버터 건전지 에어컨 도어락 문고리 배관 수전 [양좌소]?변기 세면대 보일러 잉크 토너 원단 (?:[AB]\\d|복사|인쇄)?용지 코팅지 레미콘
      콘크리트=공구리 철근 벽돌 골재 자갈 각관 [HI]빔 셔터 조명등 센서등 [가-힣]{0,3}파이프 앵글 찬넬 철판 평철 환봉 [HICㄷ]?형강 강관
      [가-힣]{0,3}볼트 너트 나사=나사못 앙카 용접봉 절단석 연마석 이중창 고정창 시스템창 강마루 강화마루 원목마루 문선 전기선 상부장
      하부장
    `,
  ],
  // Waterproofing, painting, pipes and yards
  [
    ['material'],
    `
      도료 퍼티 프라이머 실란트 신나=시너 젯소 광명단 락카 에나멜 방수액 [가-힣]{0,2}방수[제재] 발수제 방청제 몰탈=모르타르 스티로폼 아이소핑크
      밸브 분배기 수도꼭지 욕조 펌프 양수기 집수정 맨홀 드레인 거푸집 블록 보도블록=보도블럭 경계석 아스콘 슁글 기와 슬레이트 징크 렉산
      걸레받이 문틀 경첩 손잡이 바닥재 분전반 감지기 스프링클러
    `,
  ],
  [['material', 'laid'], '데코타일'],
  // Bought by the can, and sold by the floor
  [['thing'], '우레탄 에폭시 탄성코트'],
  [['hired', 'byDay'], '살수차 미니포크레인 아시바 발전기 컴프레서=콤프레샤'],
  [['material', 'laid'], '장판 몰딩 샷시=샤시=새시 창호 싱크대'],
  [['material', 'craft'], '타일'],
  [['material', 'place'], '자동문'],
  [['laid'], '[가-힣]{0,2}마루 문짝'],
  [['laid', 'place'], '중문'],
  [['sold', 'soldAtEnd', 'stock'], '조명 포맥스 시트=시트지 아크릴 갈바'],
  [['sold', 'stock'], '줄눈 플렉스=후렉스 텐트천 유포지 켈지 LED=엘이디'],
  [['sold', 'stock', 'byPiece'], 'LED바=엘이디바'],
  [['sold', 'material', 'stock', 'byPiece'], '안정기 SMPS'],
  [['stock'], 'LED모듈=엘이디모듈 아크릴판 (?:레일|매입|간접)조명 목자재 부자재'],
  // Sold as well as bought, so that only the site of a purchase is told by it.
  [
    ['anyJob'],
    `
      거치대 타공판 실사출력지 양면테이프 테이프 앵커 문손잡이 샤워기 백시멘트 매입등 펜던트 자석 트랜스 폴대 로프 와이어 호스 이보드 루바
      인조대리석 상판 행거 커튼레일 간판천 부직포 족자봉 투광기 할로겐 멀티탭 안전모 사다리 톱날 드릴날 칼날 헤라 스퀴지 전사지 포장박스
    `,
  ],
  [['sold', 'stock', 'goods', 'byPiece'], '거울 선반'],
  [
    ['sold', 'stock', 'goods'],
    '부품 소모품 (?:강화|복층|접합|통|무늬|망입|반사|방화|색)?유리 필름 상품 물품 자재',
  ],
  [
    ['hired', 'byDay'],
    `
      사다리차 스카이차=스카이 크레인차=크레인 카고크레인=카고 고소작업차 지게차 덤프트럭=덤프 펌프카 포크레인=굴삭기=굴착기 비계 장비
      렌터카=렌트카=렌탈카 장비비=장비대 크레인비 스카이비
    `,
  ],
  [
    ['hired'],
    '용달=용달차=용차 화물 택배 퀵 폐기물=폐기물차 폐(?:목재|자재|콘크리트) 용달비=용차비=운반비=운임=화물비 퀵비 택배비=배송비',
  ],
  [['labour'], '인건비=노무비=노임=품값=품삯'],
  [['wage', 'regular'], '급여=월급=임금(?!님) 상여금? 퇴직금'],
  [['wage'], '일당 (?<![가-힣])수당 (?:야간|특근|연장|휴일|주휴)수당 알바비'],
  [['wage', 'pay'], '가불'],
  [
    ['worker'],
    '일용 일용직 잡부 인력 목수 도배사 전기기사 인부=일꾼 (?:타일|미장|용접|도장|배관|전기|설비|방수|페인트|철근|형틀|비계|조적|조|기)공',
  ],
  [
    ['outsourced', 'office'],
    '외주=하도급=하청 외주비=하도급비=하청비=하도비 용역비 [가-힣]{2,3}(?:하청|하도급|외주)비?',
  ],
  [['materialCost', 'office'], '자재비=재료비=자재대=자재값=재료값'],
  [['rent'], '대여=렌탈=렌트 대여료=대여비=렌탈료=렌탈비=렌트비=렌트료'],
  [['sold', 'rent', 'regular'], '임대료'],
  [['ownBill', 'fuel'], '기름값=주유비=유류비 주유(?!소) (?<![가-힣])(?:기름|경유|휘발유|요소수)(?![가-힣])'],
  [['ownBill', 'meal'], '식대=식비=식사비=밥값 점심값 저녁값 회식비 회식'],
  [
    ['ownBill'],
    '목?장갑 (?:쓰레기|종량제)\\s?봉투 간식비 술값 커피값 음료수 커피믹스 (?<![가-힣])(?:휴지|생수|세차)(?!\\s*[가-힣]) 세차비 숙박비 경조사비 담배값=담배(?!\\s*[가-힣])',
  ],
  [
    ['ownBill', 'road'],
    '통행료=톨비 주차비 (?<![가-힣\\d])주차(?:\\s?요금|료)?(?!\\s*[가-힣]) 하이패스(?:\\s?충전)? 교통비 택시비=택시(?!\\s*[가-힣])',
  ],
  [
    ['ownBill', 'untaxed', 'regular'],
    `
      (?:소득|종소|법인|원천|지방|주민|재산|자동차|취득|면허)세(?![가-힣]) 보험료=보험(?![가-힣]) 국민연금(?!공단)
      부가(?:가치)?세\\s?(?:예정|확정)?(?:고지|신고) 과태료=벌금=범칙금=주차딱지 주차위반 카드값=카드대금
    `,
  ],
  [
    ['ownBill', 'untaxed', 'given'],
    '축의금=부조금 조의금=부의금 기부금(?!\\s?(?:영수증|함))=후원금=찬조금 헌금(?!\\s?(?:봉투|함|통|대|바구니))(?![가-힣])',
  ],
  // 한국타이어 is a client, as are 주민세탁소 and 국민연금공단.
  [['ownBill'], '(?<![가-힣])(?:타이어|엔진오일|화환)(?![가-힣])'],
  [
    ['ownBill', 'regular'],
    `
      월세 회비 조합비 공과금 기장료 통신비 리스료 구독료 자동결제=정기결제=자동이체 (?<![가-힣])적금
      (?:전기|수도|가스|전화|핸드폰|휴대폰|인터넷)\\s*(?:요금|[세료](?![가-힣])) (?:수도|가스|전화|인터넷)비(?![가-힣])
      (?:사무실|공장|창고|작업실)\\s*(?:임대료|관리비) 대출\\s*(?:이자|원금|상환) (?<![가-힣])이자(?!\\s*[^\\s\\d]) (?<!개월\\s?)(?<![가-힣])할부금?(?!\\s*[^\\s\\d])
    `,
  ],

  // ---- who and where
  [
    ['place'],
    `
      현장 경비실 관리실 화장실 (?:지하|지상|옥외)?주차장 사무실 회의실 휴게실 탕비실 대기실 상담실 진료실 교실 강의실 기계실 전기실
      창고 매장 카운터 로비 복도 현관 계단 계단실 엘리베이터=승강기 에스컬레이터 비상구 옥상 지하 지하[0-9]층 [0-9]호점 지상 천장=천정
      바닥 외벽 내벽 벽면 벽체 벽 기둥 처마 용마루 종탑 슬라브 파라펫 옹벽 담장 담벼락 테라스 베란다 건물 외관 출입구 출입문 입구 출구
      정문 후문 뒷문 앞문 옆문 대문 유리문 창문 유리창 창 [가-힣]+(?:입구|정문|후문) 전면 후면 측면 정면 앞면 뒷면 옆면 좌측 우측 왼쪽 오른쪽 상단 하단 실내 실외 야외 내부
      외부 안쪽 바깥쪽 하수구 배수구 하수도 수도 주방 부엌 욕실 거실 안방 침실 작은방 큰방 서재 드레스룸 다용도실 발코니 현관문
      모서리 육교 게시대 광장 공터 공원 가로수 가로등 전봇대 (?:고속)?도로 인도 골목 화단 마당 정류장 휴게소 (?:공구|도매|지하|조명|전자)상가 삼거리 사거리 교차로 원룸 투룸 상가 빌라 주택 오피스텔 가게 점포 다세대 다가구 연립 (?:단독|전원|다세대|다가구|연립)주택 지붕 옥탑 옥탑방 아이방 놀이터
    `,
  ],
  [['place', 'sold'], '난간 울타리'],
  // A door or a visit
  [['place', 'appointment'], '방문'],
  // 한솔목재, and what it sells
  [['firm', 'trader', 'goods'], '철강 목재'],
  [
    ['firm', 'trader'],
    '상사 상회 산업 기업 전자 유통 물산 개발 테크 업체 공업 기획 정비 광고 광고사 철물 물류 컴퍼니 주식회사 유한회사',
  ],
  [
    ['firm'],
    `
      건설 학원 부동산 인테리어 유치원 어린이집 노래방 빌딩 아파트 모터스 은행 공인중개사 중개사 중개사무소 중개 법무법인 세무법인
      회계법인 공방 갤러리 스튜디오 펜션 호텔 모텔
    `,
  ],
  [
    ['firm', 'retail'],
    `
      마트 분식 치킨=통닭 피자 갈비 김밥 국밥 세탁소 주유소 안경 (?:디저트|브런치|베이커리|애견|키즈|북|만화|스터디|룸)?카페 식당 커피 베이커리 포차
      호프 횟집 미용실 헤어샵? 네일샵? 꽃집 빵집 밥집 술집 책방
    `,
  ],
  [['firm', 'branch', 'retail'], '치과 병원 의원 약국'],
  [['firm', 'branch'], '교회 학교 센터 성당 조합 협회'],
  [
    ['branch'],
    `
      점 지점 본점 지사 영업소 초등학교 중학교 고등학교 대학교 한의원 사찰 군단 사단 여단 대대 연대 시청 군청 구청 도청 사업소 사업단 본부
      읍사무소 면사무소 주민센터 복지관 체육관 박물관 미술관 도서관 연구소 재단 공단 보건소 교육청 소방서 경찰서 세무서 우체국 관리사무소
      관리소 관리단 대표회의 마을회 노인회 부녀회 청년회 번영회 상인회 자치회 정비소 정비공장
    `,
  ],
  [
    ['pointer'],
    '(?<![가-힣])(?:(?:우리|저희)(?![가-힣])|거[긴기]|[그이]\\s?(?:집|쪽|업체|거래처|사람|사장님?))',
  ],
  [
    ['thing'],
    `
      원목 나무 편백 편백나무 철제 고철 금속 스텐=스텐레스=스테인레스=스테인리스 알루미늄 황동 신주 동판 대리석 고무 플라스틱 환풍기 환풍구 환기팬
      (?:주방)?후드 덕트 공조기 실외기 냉난방기 온풍기 난방기 선풍기 히터 제습기 공기청정기 정수기 냉장고 세탁기 건조기 (?:고정|이동|전동)식
      배선 보양 글씨 낙서 선물 선물세트 트리 식기세척기 가스레인지 인덕션 비데 온수기 CCTV=씨씨티비 인터폰 물탱크
    `,
  ],
  [
    ['office'],
    `
      돈 매출 매출처 매입처 거래 거래처 장부 원장 명세서 명세표 거래명세서 거래명세표 견적 견적서 계산서 세금계산서 영수증 청구서 내역 대금
      일정 스케줄 메모 포스트잇 주소 연락처 전화번호 금액 가격 시간 날짜 제목 이름 사장 사장님 대표 대표님 원장님 실장님 소장님 점장님 회장님 국장님 센터장님 조합장님 담당자님 간호사님 목사님 전도사님 장로님 권사님 신부님 사모님 직원 손님 단골 단골손님 고객 고객님 개인 예약 허가
    `,
  ],

  // ---- money
  [['deposit', 'office'], '계약금(?!액)=선금=착수금=착공금=예약금 중도금'],
  [['deposit', 'advanceIn', 'office'], '선수금'],
  [['deposit', 'advanceOut', 'office'], '선급금'],
  [['advanceIn', 'office'], '선입금=선불'],
  [['advanceOut', 'office'], '선지급금=선지급'],
  [['stage', 'office'], '기성금=기성(?![가-힣]*(?:품|복|세대)) 준공금'],
  [['rest', 'office'], '잔금=잔여금 유보금=하자유보금 잔액'],
  [['owed', 'office'], '미수금=미수 외상값=외상대금'],
  [['credit', 'office'], '외상'],
  [['unpaid'], '미입금=미결제=미납=미불 미정산 후불(?!하이패스|교통|카드)'],
  [['owedByUs', 'office'], '미지급금 미지급'],
  [['unsettled'], '미확정 미정 미결정 (?:협의|조율|논의|검토|상의)(?:\\s?중)?'],
  [['discount'], '할인(?!가)=네고=에누리=DC=디씨 공제(?!회|조합) 차감 감액 절사'],
  [['lost'], '대손=탕감 감면 면제 포기'],
  [['receive', 'office'], '수금 수령'],
  [['receive', 'transfer', 'office'], '입금'],
  [['receive', 'receiveAll', 'office'], '완납=완불'],
  [['means', 'cash', 'office'], '현금=현찰 현금\\s?박치기'],
  [['means', 'office'], '카드 통장 계좌이체 수표 토스 [가-힣]{2,4}페이 지역화폐 온누리상품권'],
  [['came'], '받음=수령함 받았=수령했 들어옴 들어왔'],
  [['pay', 'office'], '지급 지불 지출 출금 납부'],
  [['pay', 'transfer', 'office'], '송금 이체 결제=결재'],
  [['refund'], '환불 반품 반환 반납'],
  [['sell', 'office'], '출고 판매'],
  [['buy', 'office'], '입고 매입 구매=구입 주문 발주'],
  // 마당 파기 is work.
  [['callOff'], '취소=해지=해약=캔슬 계약\\s?(?:해제|파기)'],
];

const words = (listed: string) => listed.trim().split(/\s+/);

/** All words, each with those that may take its place. */
export const SYNONYMS: readonly (readonly string[])[] = ROWS.flatMap(([, listed]) =>
  words(listed).map((same) => same.split('=')),
);

/** One of the words that have one of these meanings, as a part of a pattern. */
export const wordsFor = (...wanted: Meaning[]) =>
  oneOf(
    ROWS.filter(([meanings]) => wanted.some((meaning) => meanings.includes(meaning)))
      .map(([, listed]) => listed.replaceAll('=', ' '))
      .join(' '),
  );

const MEANINGS = ROWS.map(
  ([meanings, listed]) =>
    [meanings, new RegExp(`(?<![가-힣])${oneOf(listed.replaceAll('=', ' '))}`, 'i')] as const,
);
/** What the words of a text mean, whichever of them it uses. */
export const meaningsIn = (text: string) =>
  new Set(MEANINGS.flatMap(([meanings, word]) => (word.test(text) ? meanings : [])));

/** Whether a word, by itself, has one of these meanings. */
export const isWordFor = (...wanted: Meaning[]) => {
  const pattern = new RegExp(`^${wordsFor(...wanted)}$`, 'i');
  return (word: string) => pattern.test(word);
};
