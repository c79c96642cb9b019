/*
 * Draws the form for one client's record. The fields keep no state here: each is bound to the
 * shared profileDraft, which toggleClientProfileEditor fills on opening and which the save and
 * delete commands read back themselves. The name in that draft also decides whether the toolbar
 * offers deletion or the hint about pasting a list. A paste inside the card goes to
 * pasteAddressList.
 */
import { useLayoutEffect } from 'preact/hooks';
import { findDirectoryEntry } from '../../books/party/directory';
import {
  BizNumberInput,
  Button,
  Card,
  EmailInput,
  Field,
  FormGrid,
  Hint,
  isPhoneLayout,
  Select,
  Spacer,
  TextInput,
  Toolbar,
  useObservable,
} from '../../ui';
import { pasteAddressList } from './address-list';
import {
  deleteClientProfile,
  GRADES,
  profileDraft,
  saveClientProfileFromEditor,
  toggleClientProfileEditor,
} from './profile';

/**
 * The wrapper drops whatever a button or an input hands its handler, so the command runs without
 * arguments.
 */
const save = () => saveClientProfileFromEditor();

export function ProfileEditor() {
  const { name } = useObservable(profileDraft);
  // Follows the name as typed now, not the one the editor was opened with. Deletion goes by the
  // typed name too, so button and command mean the same card.
  const isKnown = findDirectoryEntry(name.trim())?.hasProfile;
  // The empty list runs this once per mount. The component redraws as the draft changes, and
  // focusing on each redraw would pull the cursor out of the other fields.
  useLayoutEffect(() => document.getElementById('cli-edit-name')?.focus(), []);
  return (
    <Card id="client-profile-editor" onPaste={pasteAddressList}>
      <FormGrid columns={4}>
        <Field id="cli-edit-name" label="🏢 거래처 / 고객명" required>
          <TextInput {...profileDraft.bind('name')} onEnter={save} />
        </Field>
        <Field id="cli-edit-manager" label="👤 담당자 / 대표자명">
          <TextInput {...profileDraft.bind('manager')} />
        </Field>
        <Field id="cli-edit-phone" label="📞 연락처">
          <TextInput type="tel" {...profileDraft.bind('phone')} />
        </Field>
        <Field id="cli-edit-grade" label="⭐ 거래처 등급">
          <Select {...profileDraft.bind('grade')} options={GRADES} />
        </Field>
        <Field id="cli-edit-biz" label="🔢 사업자번호">
          <BizNumberInput placeholder="123-45-67890" {...profileDraft.bind('bizNumber')} />
        </Field>
        <Field id="cli-edit-biztype" label="🏷️ 업태 / 종목">
          <TextInput {...profileDraft.bind('bizType')} />
        </Field>
        <Field id="cli-edit-email" label="✉️ 세금계산서 이메일" span={2}>
          <EmailInput {...profileDraft.bind('email')} />
        </Field>
        <Field id="cli-edit-location" label="📍 주소" span={2}>
          <TextInput {...profileDraft.bind('location')} />
        </Field>
        <Field id="cli-edit-folder" label="📂 거래처 폴더 경로" span={2}>
          <TextInput {...profileDraft.bind('workFolder')} />
        </Field>
        <Field id="cli-edit-memo" label="📝 고정 특이사항" span="full">
          <TextInput {...profileDraft.bind('memo')} onEnter={save} />
        </Field>
      </FormGrid>
      <Toolbar>
        {isKnown ? (
          <Button id="btn-delete-client-profile" variant="danger" onClick={() => deleteClientProfile()}>
            🗑️ 프로필 삭제
          </Button>
        ) : (
          !isPhoneLayout() && (
            <Hint>
              엑셀의 거래처 명단은 제목 줄까지 복사해 여기에 붙여넣으면(Ctrl+V) 한꺼번에 등록됩니다.
            </Hint>
          )
        )}
        <Spacer />
        <Button onClick={() => toggleClientProfileEditor(false)}>✕ 닫기</Button>
        <Button variant="primary" onClick={save}>
          💾 거래처 정보 저장
        </Button>
      </Toolbar>
    </Card>
  );
}
