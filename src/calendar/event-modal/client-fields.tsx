/*
 * Draws the client's part of the event form: name, site and phone in one grid, and the business
 * details and work folder in a fold. Both read and write the shared draft, so a value filled in
 * from elsewhere shows up in these fields. Committing a client's name starts the autofill. Folders
 * are picked through the desktop host where there is one, and other dialogs are opened by the name
 * of their command.
 */
import { callCommand } from '../../core/command';
import { hostBridge } from '../../core/host';
import { showToast } from '../../core/toast';
import { ClientInput } from '../../smartinput/lists/party-list';
import {
  BizNumberInput,
  Button,
  EmailInput,
  Field,
  FormGrid,
  Icon,
  SmallButton,
  TextInput,
  Toolbar,
  useObservable,
} from '../../ui';
import { openWorkFolderPath } from '../actions/work-folder';
import { eventDraft } from './draft';
import { Fold } from './fold';
import { applyClientAutoFill } from './open';

/**
 * Both the host and its picker may be absent, as in a plain browser; either way the result is
 * undefined and the user is asked to paste the path.
 */
async function pickWorkFolder() {
  const result = await hostBridge()?.pickWorkFolder?.();
  if (!result) return showToast('브라우저 모드에서는 작업 폴더 경로를 직접 복사해 붙여넣어 주세요.');
  // Only a picked folder is written to the draft. A result that is neither ok nor has an error
  // ends silently and leaves the old path in place.
  if (result.ok) {
    eventDraft.set({ workFolder: result.folderPath });
    showToast(`📂 작업 폴더가 선택되었습니다: ${result.folderPath}`, 'success');
  } else if (result.error) showToast(`폴더를 선택하지 못했습니다: ${result.error}`, 'error');
}

export function ClientFields() {
  // The history is asked for with the name as it stands in the draft, trimmed, whether or not it
  // was committed.
  const { client } = useObservable(eventDraft);
  return (
    <FormGrid>
      <Field
        id="evt-client"
        label="🏢 거래처/업체명"
        span="full"
        aside={
          <button class="text-button" onClick={() => callCommand('openClientHistoryModal', client.trim())}>
            <Icon emoji="📚" /> 이력조회
          </button>
        }
      >
        <ClientInput
          placeholder="업체명 입력 시 주소·연락처·사업자정보 자동입력"
          {...eventDraft.bind('client')}
          onCommit={applyClientAutoFill}
        />
      </Field>
      <Field id="evt-location" label="📍 현장 주소 (네이버·카카오지도 연동)" class="evt-wide-on-phone">
        <TextInput {...eventDraft.bind('location')} />
      </Field>
      <Field id="evt-phone" label="📞 현장 연락처 / 고객 전화번호" class="evt-wide-on-phone">
        <TextInput type="tel" {...eventDraft.bind('phone')} />
      </Field>
    </FormGrid>
  );
}

/** The client's business details, and where the firm's own files of the job are. */
export function ClientDetails() {
  // The button that opens the folder takes its path from this draft, so a path can be tried before
  // the event is saved.
  const form = useObservable(eventDraft);
  // What the closed fold tells, in the order of its fields. Empty ones are dropped before joining,
  // so a manager and an email alone give two parts with one dot between them, and five empty ones
  // give "없음".
  const details = [form.manager, form.bizNumber, form.email, form.bizType, form.workFolder];
  return (
    <Fold
      id="evt-client-details"
      title="🗂️ 사업자 정보 · 작업 폴더"
      summary={details.filter(Boolean).join(' · ') || '없음'}
    >
      <FormGrid>
        <Field id="evt-client-manager" label="👤 담당자 / 대표자명">
          <TextInput {...eventDraft.bind('manager')} />
        </Field>
        <Field id="evt-client-bizno" label="🔢 거래처 사업자번호">
          <BizNumberInput placeholder="000-00-00000" {...eventDraft.bind('bizNumber')} />
        </Field>
        <Field id="evt-client-email" label="✉️ 세금계산서 이메일">
          <EmailInput {...eventDraft.bind('email')} />
        </Field>
        <Field id="evt-client-biztype" label="🏷️ 업태 / 종목">
          <TextInput {...eventDraft.bind('bizType')} />
        </Field>
        <Field
          id="evt-work-folder"
          label="📂 작업 폴더 경로 연결 (내 PC 또는 공유폴더·NAS 시안/도면 폴더 1클릭 열기)"
          span="full"
        >
          <TextInput {...eventDraft.bind('workFolder')} />
          <Button id="btn-pick-work-folder" onClick={pickWorkFolder}>
            📁 폴더찾기
          </Button>
          <Button
            id="btn-test-work-folder"
            title="입력된 작업 폴더 지금 열어보기"
            onClick={() => openWorkFolderPath(form.workFolder)}
          >
            📂 열기
          </Button>
        </Field>
      </FormGrid>
      <Toolbar>
        <SmallButton onClick={() => callCommand('copyCurrentEventTaxInvoiceInfo')}>
          📋 계산서정보 복사
        </SmallButton>
        <SmallButton
          title="무료폰트·투명 PNG·AI 벡터·필수 디자인 사이트 및 나만의 북마크"
          onClick={() => callCommand('openDesignerPelmoHubModal')}
        >
          🎨 디자인소스
        </SmallButton>
      </Toolbar>
    </Fold>
  );
}
