/** How to let this program send through one's mail provider, step by step. */
import { command } from '../../core/command';
import {
  Badge,
  Card,
  Icon,
  Modal,
  ModalContent,
  Notice,
  observable,
  openLink,
  Segmented,
  SmallButton,
  showModal,
  useObservable,
} from '../../ui';
import { KNOWN_PROVIDERS, type KnownProvider } from './account';

/**
 * The one id that both the command and the modal below use. If the two differed, the command would
 * ask for a window that the modal here doesn't answer to.
 */
const GUIDE_MODAL = 'pbe-smtp-help-modal';

interface Step {
  /**
   * Also the key of the step's card, so two steps of one guide can't share a title.
   */
  title: string;
  /**
   * The only part besides the title that a step must have. Without a path its card shows no
   * notice, and without a link it has no button.
   */
  text: string;
  /** What to click, in order. */
  path?: string[];
  /**
   * Read by position: the first text labels the button, the second is the address that it opens.
   */
  link?: [label: string, url: string];
}

/**
 * A record over the provider type, so a provider added there doesn't compile until it has a guide
 * here. The tabs take their order from `KNOWN_PROVIDERS`, not from this object. A step has no
 * number of its own: its place in the list gives it, index 0 becoming STEP 1. The tips of the
 * first guide name STEP 1 and STEP 2 in their text, so whoever inserts or moves a step there has
 * to change those tips too.
 */
const GUIDES: Record<KnownProvider, { label: string; steps: Step[]; tips?: string[] }> = {
  naver: {
    label: '🟢 네이버 메일 (추천)',
    steps: [
      {
        title: '네이버 메일에서 [IMAP/SMTP 사용함] 켜기 (필수!)',
        text: '다른 프로그램이 내 메일로 보낼 수 있게 허용합니다. 처음 한 번만 하면 됩니다.',
        path: ['네이버 메일', '환경설정', 'POP3/IMAP 설정', 'IMAP/SMTP 설정', '사용함', '확인'],
        link: ['네이버 메일 열기', 'https://mail.naver.com'],
      },
      {
        title: '비밀번호 준비 (2단계 인증 여부에 따라 다릅니다!)',
        text: '2단계 인증을 쓰지 않으면 평소 로그인 비밀번호를 넣습니다. 2단계 인증을 쓰면 12자리 애플리케이션 비밀번호를 따로 발급받아야 합니다.',
        path: ['네이버 내정보', '보안설정', '2단계 인증 관리', '애플리케이션 비밀번호', '생성하기'],
        link: ['네이버 보안설정 열기', 'https://nid.naver.com/user2/help/myInfoV2?m=viewSecurity'],
      },
      {
        title: '캘린더에 입력하고 [💾 계정 저장] 누르기',
        text: '메일 서비스는 네이버 메일을 고르고, 보내는 회사명(예: 테크보), 네이버 이메일 주소 전체, 준비한 비밀번호를 넣은 뒤 [💾 계정 저장]을 누릅니다.',
      },
      {
        title: '[✉️ 내 메일로 테스트] 눌러서 3초 확인!',
        text: '"테스트 메일 발송 성공!"이 뜨고 내 받은메일함에 메일이 오면 설정 끝입니다. 이제 거래처를 체크해서 한 번에 보내세요.',
      },
    ],
    tips: [
      '535 인증 오류가 나면 STEP 1이 저장됐는지, 2단계 인증 계정이라면 STEP 2의 애플리케이션 비밀번호를 넣었는지 확인하세요.',
      '비밀번호를 바꿨다면 계정 설정을 펼쳐 새 비밀번호를 넣고 [💾 계정 저장]을 다시 누르세요.',
      '한 번 저장한 계정은 다시 설정할 필요가 없습니다.',
    ],
  },
  gmail: {
    label: '🔴 Gmail (구글)',
    steps: [
      {
        title: 'Google 계정 2단계 인증 켜기',
        text: 'Gmail은 평소 로그인 비밀번호로는 보낼 수 없고, 2단계 인증을 켠 뒤 발급하는 16자리 앱 비밀번호가 필요합니다.',
        path: ['Google 계정 관리', '보안', '2단계 인증', '사용 설정'],
        link: ['Google 보안 설정 열기', 'https://myaccount.google.com/security'],
      },
      {
        title: '16자리 앱 비밀번호 발급받기',
        text: '앱 이름에 "캘린더"(아무 이름이나 됩니다)를 넣고 만든 뒤, 화면에 나온 16글자(예: abcd efgh ijkl mnop)를 복사합니다.',
        link: ['앱 비밀번호 만들기', 'https://myaccount.google.com/apppasswords'],
      },
      {
        title: '캘린더에 입력 → 저장 → 테스트 발송',
        text: '메일 서비스에서 Gmail을 고르고 주소와 앱 비밀번호를 붙여 넣습니다(띄어쓰기는 자동으로 빠집니다). [💾 계정 저장] 뒤 [✉️ 내 메일로 테스트]로 확인하세요.',
      },
    ],
  },
  daum: {
    label: '🟡 다음 / 카카오 메일',
    steps: [
      {
        title: '다음 메일에서 IMAP/SMTP 사용함 켜기',
        text: '다음 메일의 환경설정에서 다른 프로그램의 발송을 허용합니다.',
        path: ['다음 메일', '환경설정', 'IMAP/POP3', 'IMAP/SMTP 사용함', '저장'],
        link: ['다음 메일 열기', 'https://mail.daum.net'],
      },
      {
        title: '카카오 2단계 인증 사용 시 앱 비밀번호 발급',
        text: '2단계 인증을 쓰고 있다면 카카오계정의 보안 메뉴에서 앱 비밀번호를 만들어 비밀번호 칸에 넣습니다.',
        path: ['카카오계정', '계정 보안', '2단계 인증', '앱 비밀번호'],
        link: ['카카오 계정 보안 열기', 'https://accounts.kakao.com/weblogin/account/security'],
      },
      {
        title: '입력 후 테스트 발송으로 확인',
        text: '메일 서비스에서 다음/카카오를 고르고 주소와 비밀번호를 넣습니다. [💾 계정 저장] 뒤 [✉️ 내 메일로 테스트]로 확인하세요.',
      },
    ],
  },
};

/**
 * Kept outside the component because two sides write it: the command before the window opens, and
 * the tabs while it is open.
 */
const shownGuide = observable<KnownProvider>('naver');

/**
 * Takes any text, since a caller may not know which providers have a guide.
 */
export const openPsmSmtpHelpModal = command('openPsmSmtpHelpModal', (tab?: string) => {
  // A missing or unknown key falls back to the first guide, so the lookup in `GUIDES` can't miss,
  // and a call without a tab doesn't reopen the one that was read last. It is set before the
  // window is shown, so the window opens on the right guide.
  shownGuide.set(KNOWN_PROVIDERS.find((key) => key === tab) ?? 'naver');
  showModal(GUIDE_MODAL);
});

function Guide() {
  const tab = useObservable(shownGuide);
  // Tips are optional, and two of the three guides have none: the warning notice is then left out
  // altogether.
  const { steps, tips } = GUIDES[tab];
  return (
    <ModalContent
      title={
        <>
          📖 초보자 메일(SMTP) 설정 완벽 가이드 <Badge tone="success">딱 1번만 설정 · 무료 발송</Badge>
        </>
      }
    >
      <Segmented
        variant="tabs"
        value={tab}
        onChange={shownGuide.set}
        options={KNOWN_PROVIDERS.map((value) => ({ value, label: GUIDES[value].label }))}
      />
      {steps.map(({ title, text, path, link }, index) => (
        <Card
          key={title}
          class="guide-step"
          title={
            <>
              <Badge tone="primary">STEP {index + 1}</Badge> {title}
            </>
          }
          actions={link && <SmallButton onClick={() => openLink(link[1])}>{link[0]} ↗</SmallButton>}
        >
          <p>{text}</p>
          {path && <Notice>{path.join(' → ')}</Notice>}
        </Card>
      ))}
      {tips && (
        <Notice tone="warn">
          <b>
            <Icon emoji="❓" /> 자주 막히는 오류 해결 팁
          </b>
          {tips.map((tip) => (
            <p key={tip}>• {tip}</p>
          ))}
        </Notice>
      )}
    </ModalContent>
  );
}

export const SmtpGuideModal = () => (
  <Modal id={GUIDE_MODAL} width="760px" class="taxmail floating" closesUnasked closeOnBackdrop>
    <Guide />
  </Modal>
);
