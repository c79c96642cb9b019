/** The book, one A4 page after the other: the program's cards, and what only the book has room for. */
import { CARDS, item, type Section } from '../../src/manual/cards';

/**
 * One entry becomes one `<article class="page">` in `bookHtml`. Printing starts it on a new sheet,
 * but nothing limits its length, so too many items run over onto a second one. An entry whose
 * sections are all unavailable in the built program is left out, together with its title and
 * subtitle. The `PART` tag is not stored here, since it depends on which chapters remain.
 */
export interface BookPage {
  /**
   * The page's heading and also the key of its article, so no two pages should share one. The
   * cover's title serves as the document's `<title>` too.
   */
  title: string;
  /**
   * Left out, the header holds just the title, as on the appendix pages.
   */
  subtitle?: string;
  /**
   * In printed order. Cards shared with the program stand beside sections written only for the
   * book. The number in front of a section is looked up by object identity, so the same object
   * listed on two pages could show the first place's number at both.
   */
  sections: readonly Section[];
}

/**
 * Stands first and takes the larger title and the taller picture that the style keeps for the
 * first page. It has no `PART` tag but counts as the first part, which is why the chapters begin
 * at 02. Its two sections are numbers 1 and 2, so the first chapter's section is 3. It passes the
 * same check for available commands as the other pages.
 */
export const COVER: BookPage = {
  title: '누브라 AI 비서 사용설명서',
  subtitle: '일정부터 견적, 장부, 수금까지 바탕화면 달력 하나로',
  sections: [
    {
      title: '한눈에 보기',
      picture: 'main',
      items: [
        item('왼쪽', '장부, 견적서, 거래처로 가는 메뉴입니다.'),
        item('가운데', '이번 달의 돈 흐름과 달력입니다. 일정의 색은 작업의 종류를 뜻합니다.'),
        item('오른쪽', '고른 날의 일정이 주소, 전화번호와 함께 나옵니다.'),
      ],
    },
    {
      title: '첫날 할 일',
      items: [
        item(
          '회사 이름',
          '맨 위의 🏠 단추를 누르고 `🏢 회사 · 팀 이름`을 고친 뒤 `🚀 이 전용코드로 연결 / 시작하기`를 누릅니다. 클라우드에 연결된 회사의 이름은 한 번만 정할 수 있습니다. 그 창에 나오는 전용코드를 적어 둡니다.',
        ),
        item(
          '회사 정보',
          '`⚙️ 환경·메일 설정`에 상호, 사업자번호, 입금 계좌를 넣고 `💾 우리 회사 기본정보 즉시 저장`을 누릅니다.',
          'openQuoteSupplierModal',
        ),
        item('첫 일정', '달력에서 오늘 날짜를 두 번 누르고 할 일을 적어 봅니다.'),
      ],
    },
  ],
};

/**
 * The order here sets both the `PART` tags and the section numbers: with nothing dropped, `창과 테마`
 * is `PART 02` and `메일과 카톡` is `PART 11`, and a chapter put in between moves up all that follow.
 * `needs` names the command a section is about. For `measuring`, `proof` and `giro` it is the same
 * command that opens the screen for the picture, so a renamed command has to be changed in
 * `pictures.ts` as well. A `picture` must be a key of `PICTURES`; without its file the section is
 * printed with text alone.
 */
export const CHAPTERS: readonly BookPage[] = [
  { title: '창과 테마', subtitle: '하루 종일 켜 두어도 편한 화면 만들기', sections: [CARDS.m1] },
  { title: 'AI 비서', subtitle: '말 한마디로 적고 묻습니다', sections: [CARDS.m_ai] },
  { title: '일정', subtitle: '한 번 적으면 직원 모두가 봅니다', sections: [CARDS.m2] },
  { title: '현장', subtitle: '나가기 전부터 시공 뒤 점검까지', sections: [CARDS.m6, CARDS.m7] },
  {
    title: '실측과 시안',
    subtitle: '사진에서 재고, 그림으로 확정받습니다',
    sections: [
      {
        title: '사진 한 장으로 간판 크기 재기',
        picture: 'measuring',
        needs: 'openMesuroWorkspaceModal',
        items: [
          item(
            '사진',
            '`📐 사진 사이즈 실측기`에 현장 사진을 붙여 넣거나 일정의 사진을 고릅니다. 비스듬히 찍은 사진도 됩니다.',
          ),
          item(
            '기준',
            '`4점 기준점 측정`을 누르고 빨간 네 모서리를 출입문에 맞춘 뒤 실제 가로·세로를 넣습니다. 정면 사진이면 길이를 아는 선 하나로 충분합니다.',
          ),
          item(
            '재기',
            '`▭ 사각형`으로 간판을 끌면 가로·세로와 면적이 나옵니다. 조금 어긋난 모서리는 바로 끌어 맞추고, 멀리 옮기려면 도형을 한 번 누른 뒤 끕니다. 확대할수록 정밀합니다.',
          ),
          item(
            '보내기',
            '`🧾 실측치수 → 견적작성`은 규격을 견적서 품목으로, `📅 일정에 실측저장`은 치수가 적힌 사진을 일정으로 보냅니다.',
          ),
          item('보관', '`작업`의 `💾 프로젝트 저장`으로 파일을 남기면 나중에 이어서 잴 수 있습니다.'),
        ],
      },
      {
        title: '시안을 보내고 확정받기',
        picture: 'proof',
        needs: 'openDesignProofStudioModal',
        items: [
          item(
            '시안 넣기',
            '`🎨 시안 템플릿 · 컨펌카드`에 시안 이미지를 붙여 넣습니다. 파일 이름에 적힌 600x1800 같은 규격은 저절로 들어갑니다.',
          ),
          item('모양', '테마 여섯 가지와 배치 여섯 가지를 눌러 보세요. 치수선과 사양표는 저절로 그려집니다.'),
          item(
            '보내기',
            '`🖼️ 카톡 이미지복사`를 누르고 카톡방에서 `Ctrl+V`를 누릅니다. 손님이 “시안 확정”이라고 답하면 제작을 시작합니다.',
          ),
          item('기록', '`✅ 일정에 시안저장·컨펌기록`은 보낸 시안과 규격을 그 일정에 남깁니다.'),
        ],
      },
      {
        title: '시공 사진 활용하기',
        needs: 'openPhotoReportModal',
        items: [
          item(
            '사진대지',
            '`🖼️ 시공 사진대지 · 보고서`에서 일정을 고르면 거래처와 사진이 들어옵니다. 미리보기에서 PDF로 저장합니다.',
          ),
          item(
            '홍보카드',
            '같은 창의 `🎨 블로그·인스타 홍보카드`는 시공 전·후 사진을 블로그와 당근에 올릴 그림으로 만듭니다.',
          ),
        ],
      },
      CARDS.m_designer,
    ],
  },
  { title: '견적', subtitle: '몇 줄 적으면 A4 견적서가 됩니다', sections: [CARDS.m3] },
  {
    title: '장부와 거래처',
    subtitle: '누가 얼마를 남겼는지 1원까지',
    sections: [CARDS.m4, CARDS.m5],
  },
  {
    title: '영수증과 고지서',
    subtitle: '찍으면 장부에 오르고, 납부 기한은 달력이 챙깁니다',
    sections: [
      CARDS.m_ocr,
      {
        title: '고지서 관리',
        picture: 'giro',
        needs: 'openGiroBillManagerModal',
        items: [
          item('등록', '`🏛️ 지로 · 공과금`에서 `✍️ 지로 3초 수기 등록`을 누르고 기관, 금액, 기한을 넣습니다.'),
          item('기한', '고지서는 납부 기한 날짜에 남은 날수와 함께 달력에 나옵니다.'),
          item('납부', '낸 고지서는 납부완료로 바꿉니다. 지로는 매입 장부와 따로 계산됩니다.'),
        ],
      },
    ],
  },
  { title: '홈택스', subtitle: '월말의 세금계산서를 파일 하나로', sections: [CARDS.m_hometax] },
  {
    title: '메일과 카톡',
    subtitle: '인쇄하지 않고 손님 손에',
    sections: [CARDS.m_mail, CARDS.m_kakao],
  },
];

/**
 * These pages follow the chapters without a `PART` tag, while their sections go on with the
 * running numbers. The sections written out here have no `needs`; single items carry a command as
 * third argument instead, so one line can depend on a feature without taking the whole section
 * along. Key names and menu labels are plain text that nothing ties to the program, so they must
 * be changed by hand when a shortcut or label changes.
 */
export const APPENDIX: readonly BookPage[] = [
  { title: '여러 기기에서 함께 쓰기', sections: [CARDS.m8] },
  {
    title: '휴대폰에서',
    sections: [
      {
        title: '현장에서 보고 적기',
        picture: 'phone-day',
        items: [
          item('달 넘기기', '달력을 옆으로 밀면 앞뒤 달로 넘어갑니다.'),
          item('하루 보기', '날짜를 누르면 그날의 일이 나옵니다. 끝낸 일은 동그라미를 누릅니다.'),
          item(
            '빠른 입력',
            '`+`를 누르고 “하늘카페 현수막 3만원”처럼 쓴 뒤 `저장`을 누릅니다. 거래처와 금액이 어떻게 적힐지 바로 위에 나오고, 비슷한 거래처가 단추로 나오면 눌러서 바꿉니다. “주유비 5만원” 같은 지출은 `5만원 지출`, 들어온 잔금은 `밀린 50만원 받음`처럼 나오는 단추로 고릅니다. 자세히 쓰려면 `+ 상세등록`을 누릅니다.',
          ),
          item('장부와 견적서', '위쪽 `☰ 도구`에 장부, 견적서, 명세표 사진 같은 나머지 메뉴가 있습니다.'),
          item('글자 크기', '`☰ 도구`의 `🎨 테마`에서 색과 글자 크기를 고릅니다.'),
        ],
      },
    ],
  },
  {
    title: '아홉 가지 테마',
    sections: [
      {
        title: '색 여섯 가지, 배치 세 가지',
        picture: 'command',
        items: [
          item(
            '다이어리 · 비즈니스',
            '왼쪽에 메뉴, 달력 위에 이번 달의 숫자가 놓입니다. 밝은 것과 어두운 것이 있습니다.',
          ),
          item('상황실', '받을 돈, 줄 돈, 밀린 일을 왼쪽에 늘 띄워 둡니다.'),
          item('색 테마', '사이드바 없이 달력을 넓게 씁니다. 크리스탈은 바탕화면이 비칩니다.'),
          item('세로 모니터', '창이 세로로 길면 그날의 일정이 달력 아래로 내려갑니다.'),
        ],
      },
    ],
  },
  {
    title: '잘못 지웠을 때',
    sections: [
      {
        title: '휴지통, 변경 이력, 백업',
        picture: 'backups',
        items: [
          item(
            '일정을 지웠다면',
            '`🗑️ 휴지통`에서 되살립니다. 지운 거래처 카드도 30일 동안 거기 있습니다.',
            'openTrashModal',
          ),
          item('잘못 고쳤다면', '`🛡️ 백업 · 변경이력`에서 누가 언제 바꾸었는지 보고 되돌립니다.'),
          item('통째로 되돌리려면', '같은 화면에서 날짜별 백업을 골라 복원합니다.'),
          item('따로 보관하려면', '`📥 파일 내보내기`로 받은 파일을 USB에 넣어 둡니다.'),
        ],
      },
    ],
  },
  {
    title: '단축키',
    sections: [
      {
        title: '어느 프로그램에서나',
        items: [
          item('Alt+N', '새 일정을 넣습니다.'),
          item('Alt+M', '포스트잇을 적습니다.'),
          item('Alt+C', '달력 창을 숨기거나 다시 엽니다.'),
          item('Alt+W', '미니위젯과 전체 달력을 오갑니다.'),
          item('Alt+L', '창의 위치와 크기를 잠그거나 풉니다.'),
        ],
      },
      {
        title: '달력 창에서',
        items: [
          item('Alt+B', '오늘의 일정과 미수금을 요약해 봅니다.', 'openDailyBriefingModal'),
          item('Ctrl+Enter', '적던 일정이나 전표를 저장합니다.'),
          item('Ctrl+Shift+L', '잠금 비밀번호를 정해 두었다면 화면을 잠급니다.', 'lockPersonalCalendarNow'),
          item('Ctrl+V', '일정 창에 사진이나 엑셀 표를 붙여 넣습니다.', 'openEventModal'),
          item('방향키 · Enter', '달력에서 날짜를 옮겨 다니고, 고른 날에 새 일정을 넣습니다.'),
          item('Alt+↑ / Alt+↓', '사이드바에서 고른 메뉴를 위아래로 옮깁니다.'),
        ],
      },
    ],
  },
  {
    title: '자주 묻는 질문',
    sections: [
      {
        title: '이럴 때는',
        items: [
          item('창이 사라졌어요', '`Alt+C`를 누르거나 작업표시줄 오른쪽의 트레이 아이콘을 누르세요.'),
          item('창이 안 움직여요', '위치가 잠겨 있습니다. `Alt+L`을 누르세요.'),
          item('인터넷이 끊겼어요', '그대로 쓰세요. 이 PC에 저장해 두었다가 다시 연결되면 보냅니다.'),
          item(
            '다른 PC에 안 보여요',
            '두 PC의 전용코드가 같은지 보세요. 함께 쓰려면 회사의 클라우드가 설정되어 있어야 합니다.',
          ),
          item(
            '금액이 안 보여요',
            '매출 권한이 없는 계정입니다. 잠긴 금액을 누르고 대표 PIN을 넣으세요.',
            'promptFinanceUnlock',
          ),
          item('완전히 끄고 싶어요', '트레이 메뉴에서 “달력 완전 종료”를 고르세요.'),
        ],
      },
    ],
  },
];
