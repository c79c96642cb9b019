/** The program's windows by what the staff call them, where they say nothing else: 설명서 열어줘, 사이즈 재는 거 어디 있어. */
import { atomic } from '../../korean/text';
import { intent, type ParsedIntent, sayOnly } from '../intent';
import type { ScreenKey } from '../types';
import { isTask, type Rule } from './questions/rule';

const opens = (modalKey: ScreenKey, reply = '') => intent('open_modal', { modalKey }, reply);

/**
 * Lets up to two more words stand before a tool's name, so 우리 간판 무게 계산 is found by 무게 계산 alone.
 */
const OF_SHOP = String.raw`(?:\S+\s){0,2}`;
/**
 * The first row whose names fit wins, so the order counts. 백업 열어줘 would fit the back_up row too,
 * but the backups row stands before it and asks by lookahead for a word such as 열어 or 보여; 백업 해줘
 * fails there and goes on to back_up.
 */
const TOOLS: readonly (readonly [answer: ParsedIntent, names: string])[] = [
  [
    opens('backups'),
    '(?:\\S+\\s)?백업(?:본|\\s?(?:파일|목록|화면|이력))?(?=[을은에서]*\\s?(?:열어|보여|어디|찾아|복원|되돌|복구))',
  ],
  [
    intent('back_up', {}),
    '(?:(?:자료|데이터|달력|장부|전체|전부|지금|오늘)\\s)*(?:백업|(?<=(?:자료|데이터)\\s)저장)',
  ],
  [
    opens('mesuro'),
    '(?:사진\\s)?실측기|(?:간판\\s|현장\\s|사진으로\\s)?(?:사이즈|치수|크기)\\s(?:재는|측정)',
  ],
  [opens('design_proof'), '시안\\s?(?:컨펌\\s?)?(?:카드|템플릿)'],
  [
    opens('sign_calc'),
    `자재(?:비|비용)?\\s?계산기?|${OF_SHOP}(?:무게|원단|LED|엘이디|모듈|안정기)\\s?(?:계산|몇\\s?개)|(?:간판\\s|광고물\\s)?(?:허가|무상\\s?A\\/?S)\\s?(?:신청\\s|신고\\s)?(?:만기|만료|언제)`,
  ],
  [opens('photo_report'), '(?:시공\\s?)?사진\\s?(?:대지|보고서)'],
  [
    opens('designer_hub'),
    '디자인\\s?소스|(?:무료\\s?)?(?:폰트|이미지|벡터)\\s(?:받는|다운)|무료\\s?(?:폰트|이미지|벡터)|필수\\s?사이트',
  ],
  [opens('route'), '(?:오늘\\s)?(?:현장\\s)?동선(?=\\s(?:짜|보|열))'],
  [opens('audit'), '변경\\s?이력|누가\\s(?:지웠|고쳤|바꿨)[가-힣]*'],
  [opens('email'), '(?:아침\\s)?(?:브리핑\\s?)?메일\\s?(?:설정|보내는)|아침\\s브리핑\\s?메일'],
  [
    opens('invite'),
    '직원\\s?초대|(?:초대\\s?)?QR(?:\\s?코드)?|(?:휴대폰|핸드폰|폰|다른\\s(?:PC|컴퓨터))(?:에서|으로|에)?\\s?(?:연결|쓰는|보는)',
  ],
  [opens('ai_key'), 'AI\\s?키|(?:제미나이|Gemini)\\s?키'],
  [opens('chat'), '(?:직원들?(?:한테|에게)?\\s)?(?:채팅|쪽지)(?:방|창)?'],
  [opens('clients'), '거래처\\s?(?:히스토리|이력|관리|카드)'],
  [
    opens('calendar_pdf', '📅 이번 달 달력을 PDF로 만듭니다.'),
    '(?:(?:이번\\s?달|월간)\\s)?달력(?:\\s?PDF)?(?=\\s(?:공유|보내|인쇄|출력|프린트|PDF|뽑))',
  ],
  [opens('manual'), '(?:프로그램\\s)?(?:사용|이용)\\s?(?:법|방법|설명서)|설명서|매뉴얼|도움말'],
  [
    sayOnly('🎨 글자 크기와 테마, 투명도는 창 위쪽의 [🎨 화면·도구]에서 바꾸실 수 있어요.'),
    '글[씨자](?:\\s?크기)?(?=\\s)|테마|투명도|화면(?:\\s색)?(?=\\s(?:어둡|밝|크|작|바꿔))',
  ],
  [
    sayOnly('🔒 자리를 비우실 때는 창 위쪽의 [🎨 화면·도구]에서 [🔒 화면잠금]을 눌러 주세요.'),
    '화면(?:\\s?잠금)?(?=\\s잠[가궈그])|화면\\s?잠금',
  ],
  [
    sayOnly(
      '🔐 직원의 PIN은 대표가 [👥 직원 · 열람권한]의 [✏️ 이름·권한 설정]에서 새로 정합니다. 다른 비밀번호는 [📖 설명서]에 나와 있습니다.',
    ),
    '(?:내\\s|직원\\s)?(?:PIN|핀\\s?번호|비밀번호|비번)',
  ],
];
/** Beside the name, these say only that it is wanted: 좀 열어줘, 어디 있어, 몇 개 들어가, 크게 해줘. */
const WANTED = String.raw`(?:[은는을를이가도로]|PDF로?|(?:좀|거|것|곳|데|법|창|화면|메뉴|어디(?:\s?있[가-힣]+)?|어떻게(?:\s?해[가-힣]*)?|언제(?:까지)?|몇\s?개|얼마나?|크게|작게|어둡게|밝게|까지)(?:[은는를을야에]|예요|이야)?(?![가-힣])|(?:열|띄[우워]|보[여내]|켜|찾|알려|만들|뽑|떠|받아|남겨|해|하[고는자]?|바꾸?|바꿔|변경|공유|인쇄|출력|프린트|계산|확인|들어가|필요|잊|있|써|쓰|복원|되돌|복구|잠[가궈그]|짜|보내|넣)[가-힣]{0,4}|줘\S*|주세요|싶어\S*)`;
/**
 * Takes separators, and words built of one to four WANTED pieces that end at a space, a mark or
 * the end of the text. One foreign word makes the whole pattern fail, which leaves sentences about
 * a job or a customer to other rules.
 */
const ONLY_WANTED = String.raw`(?:[\s.,?!~]|${atomic(`${WANTED}{1,4}(?![^\\s.,?!~])`)})*`;
/**
 * The group around the names keeps their alternatives between ^ and $; without it only the first
 * would be tied to the start. Case is ignored, so qr and pin count as well.
 */
const PATTERNS = TOOLS.map(
  ([answer, names]) => [answer, new RegExp(`^(?:${names})${ONLY_WANTED}$`, 'i')] as const,
);

/**
 * A reading that isTask accepts gives false before a pattern is tried, and one that fits no row
 * gives undefined.
 */
export const tools: Rule = (reading) =>
  !isTask(reading) && PATTERNS.find(([, pattern]) => pattern.test(reading.text))?.[0];
