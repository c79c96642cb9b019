/** The head of the form: what kind of job it is, what it is called and who sees it. */

import { getWorkItems, workItemsChanged } from '../../books/work-items';
import { command } from '../../core/command';
import { isTouchScreen } from '../../core/device/touch';
import { safeColor } from '../../core/values/colors';
import { isTooLong } from '../../korean/read-once';
import { ItemInput } from '../../smartinput/lists/item-list';
import {
  ActionMenu,
  Checkbox,
  cx,
  Field,
  Notice,
  Select,
  TextInput,
  useEmitter,
  useObservable,
} from '../../ui';
import { SAYS_TOO_LONG } from '../automatics/notices';
import {
  AppointmentHint,
  KnownClientOffer,
  LessOwed,
  NextMatter,
  OpenMoney,
  OtherClientNotice,
  ProofHint,
  SmartTitleBanner,
  StoredPriceNotice,
} from '../automatics/title-banner';
import { pickForTitle } from '../quote-panel/item-choice';
import { toggleQuotePresetEditor } from '../quote-panel/preset-editing';
import { withTitleTag } from '../title-tag';
import { openWorkItemsModal } from '../work-items/work-items-modal';
import { inCategory } from './category';
import { eventDraft } from './draft';
import { Fold } from './fold';
import { leaveRestToNextForm } from './next-form';

const SCOPES = {
  shared: '🌐 직원 공용 일정 (전체 실시간 공유)',
  personal: '🔒 내 개인 일정 (나와 관리자만 보기)',
};

const FIXED_CATEGORIES = [
  { value: '회의', label: '💬 회의/미팅' },
  { value: '휴가', label: '🌴 연차/휴무' },
  { value: '기타', label: '✨ 기타' },
];

/** An event's own category is offered too, also when it is no longer a work item. */
function categoryChoices(current: string) {
  const own = getWorkItems().map(({ icon, name }) => ({ value: name, label: `${icon} ${name}` }));
  const all = [...own, ...FIXED_CATEGORIES, { value: current, label: `📌 ${current}` }];
  return all.filter(({ value }, index) => all.findIndex((other) => other.value === value) === index);
}

const applyWorkItemTag = command('applyWorkItemTag', (id: string) => {
  const item = getWorkItems().find((candidate) => candidate.id === id);
  if (!item) return;
  const { title, color } = eventDraft.get();
  eventDraft.set({
    title: withTitleTag(item.name, title),
    category: item.name,
    color: safeColor(item.color, color),
  });
  document.getElementById('evt-title')?.focus();
});

/** Without the quote panel and its editor bar, the work-items modal offers the same packs. */
const chooseIndustry = () =>
  document.getElementById('quote-panel-box') ? toggleQuotePresetEditor(true) : openWorkItemsModal();

export function Tags() {
  const title = useObservable(eventDraft, (form) => form.title);
  useEmitter(workItemsChanged);
  return (
    <div class="evt-tags">
      <div id="prefix-tag-container">
        {getWorkItems().map(({ id, icon, name, color }) => (
          <button
            key={id}
            class={cx('evt-tag', title.startsWith(`[${name}]`) && 'active')}
            style={{ '--event': safeColor(color) }}
            onClick={() => applyWorkItemTag(id)}
          >
            {icon} [{name}]
          </button>
        ))}
      </div>
      <ActionMenu
        id="btn-work-items-menu"
        icon="⚙️"
        size="sm"
        title="업무항목 설정"
        items={[
          { label: '⚙️ 업무항목 추가·변경', onClick: () => openWorkItemsModal() },
          { label: '🎯 내 업종 맞춤 메뉴 선택', onClick: chooseIndustry },
        ]}
      />
    </div>
  );
}

function KindFields() {
  const form = useObservable(eventDraft);
  useEmitter(workItemsChanged);
  return (
    <div class="evt-kind">
      <Field id="evt-category" label="분류 태그 & 색상">
        <Select
          title="분류 태그 & 색상"
          options={categoryChoices(form.category)}
          value={form.category}
          onChange={(category) => eventDraft.set(inCategory(category, form))}
        />
        <TextInput id="evt-color" type="color" aria-label="색상" {...eventDraft.bind('color')} />
      </Field>
      <Field
        id="evt-scope"
        label="일정 공개 범위 (권한 연동)"
        hint={
          form.scope !== 'shared' &&
          (form.amount > 0 || form.expenseAmount > 0) &&
          '금액은 회사 장부에 들어가므로, 매출을 보는 직원은 장부에서 거래처와 품목을 봅니다.'
        }
      >
        <Select title="일정 공개 범위 (권한 연동)" options={SCOPES} {...eventDraft.bind('scope')} />
      </Field>
    </div>
  );
}

/** Before the title, so that Tab leads from there straight to the day. */
export const KindBar = () => (
  <div class="evt-kind-bar">
    <Tags />
    <KindFields />
  </div>
);

/** On a phone. A job that is being carried out has its tag already. */
export function KindFold({ hasTags }: { hasTags: boolean }) {
  const { category, scope } = useObservable(eventDraft);
  return (
    <Fold
      id="evt-kind-fold"
      title="🏷️ 분류 · 공개 범위"
      summary={`${category} · ${scope === 'shared' ? '직원 공용' : '나와 관리자만'}`}
      fields={['scope']}
    >
      {hasTags && <Tags />}
      <KindFields />
    </Fold>
  );
}

export function TitleField() {
  const form = useObservable(eventDraft);
  return (
    <>
      <Field
        id="evt-title"
        label="일정 제목"
        required
        class="evt-title"
        aside={
          <div class="evt-checks">
            <Checkbox id="evt-is-starred" {...eventDraft.bind('isStarred')}>
              ⭐ 중요 상단고정
            </Checkbox>
            <Checkbox id="evt-show-dday" {...eventDraft.bind('showDday')}>
              ⏳ D-Day 배지
            </Checkbox>
            <Checkbox id="evt-is-done" {...eventDraft.bind('isDone')}>
              ✅ 완료됨
            </Checkbox>
          </div>
        }
      >
        <ItemInput
          mode="evt_title"
          onPick={pickForTitle}
          // Enter after correcting a stored job's title must not put another job's name in its place.
          autoHighlight={!form.id}
          // Elsewhere the first field has the focus anyway. In a copy that replaces the open job, the browser would give
          // it once more, and the list of past items would cover the dates.
          autofocus={!form.id && isTouchScreen()}
          placeholder="예: [시공/설치] A사 전면 간판 시공"
          {...eventDraft.bind('title')}
          onBlur={leaveRestToNextForm}
        />
      </Field>
      {isTooLong(form.title) ? (
        <Notice id="evt-title-too-long" tone="warn">
          {SAYS_TOO_LONG}
        </Notice>
      ) : (
        <>
          <AppointmentHint />
          <ProofHint />
          <SmartTitleBanner />
          <KnownClientOffer />
          <OpenMoney />
          <NextMatter />
          <LessOwed />
          <StoredPriceNotice />
          <OtherClientNotice />
        </>
      )}
    </>
  );
}
