/** The studio for the pictures that a firm shows of its work. */
import './window.css';
import { useMemo } from 'preact/hooks';
import {
  Button,
  Checkbox,
  Columns,
  Field,
  FormGrid,
  Modal,
  ModalContent,
  Section,
  Segmented,
  Select,
  Spacer,
  Stack,
  TextInput,
  useObservable,
} from '../../ui';
import { forgetCardPictures } from '../drawing/pictures';
import { useCardCanvas } from '../drawing/use-card';
import { reportDraft } from '../photo-report/report';
import { PHOTO_CARD_LAYOUTS, takesPair } from './layouts';
import {
  closePhotoCardStudioModal,
  copyPcsCanvasToClipboard,
  downloadAllPcsPairsBatch,
  downloadPcsCurrentPng,
  PHOTO_CARD_MODAL,
  pairAt,
  pairCount,
  pcsState,
  renderPcsToTargetCanvas,
  selectPcsQuickPair,
  setPcsLayout,
  setPcsTheme,
} from './studio';
import { PCS_THEMES } from './themes';

/**
 * The keys are the values that the select writes to `fitMode`, and the texts are what the user
 * reads. A label can be reworded freely, but a changed key no longer fits a choice that was
 * already made.
 */
const FITS = {
  cover: '꽉 채우기 (매거진 풀프레임 · 깔끔함)',
  contain_blur: '원본 100% 전체 표시 (치수·글자 잘림 없음 + 감성 블러배경)',
};

/**
 * Chooses the two photos of a layout that compares. `before` and `after` are positions in the
 * report's `prPhotos`, counted from 0, not the pictures themselves, so what they point to depends
 * on the order of the photos in the report.
 */
function PairFields() {
  const report = useObservable(reportDraft);
  const { before, after } = useObservable(pcsState);
  // The value counts from 0 and the label from 1: the photo at position 0 without a caption reads
  // "#1 시공 전". An empty caption adds no dot, because `&&` then yields the empty string.
  const photos = report.prPhotos.map(({ stage, caption }, value) => ({
    value,
    label: `#${value + 1} ${stage}${caption && ` · ${caption}`}`,
  }));
  // With a single pair the chips would offer no choice, so they need at least two. A chip is lit
  // when both positions halve to the same number: 2 and 3 both give 1, which is 세트2 (#3↔#4).
  // Positions 2 and 5 give 1 and 2, so the value is -1 and no chip is lit, as also when both sides
  // show the same photo.
  const pairs = pairCount(report);
  return (
    <>
      {pairs > 1 && (
        <Segmented
          id="pcs-quick-pair-pills"
          variant="chips"
          value={before !== after && before >> 1 === after >> 1 ? before >> 1 : -1}
          onChange={(pair) => {
            // These two hide the outer `before` and `after`: they are the positions of the clicked
            // pair, not the ones chosen until now.
            const { before, after } = pairAt(pair, report);
            selectPcsQuickPair(before, after);
          }}
          options={Array.from({ length: pairs }, (_, pair) => ({
            value: pair,
            label: `세트${pair + 1} (#${pair * 2 + 1}↔#${pair * 2 + 2})`,
          }))}
        />
      )}
      <FormGrid id="pcs-two-select-row">
        <Field id="pcs-before-idx" label="좌측 (BEFORE 사진)">
          <Select {...pcsState.bind('before')} options={photos} />
        </Field>
        <Field id="pcs-after-idx" label="우측 (AFTER 사진)">
          <Select {...pcsState.bind('after')} options={photos} />
        </Field>
      </FormGrid>
    </>
  );
}

/**
 * All controls write straight to `pcsState`, which `Preview` observes too, so a change needs no
 * props or callbacks between the two. The fields for a pair are there only while the layout takes
 * one.
 */
function Choices() {
  const { theme, layout } = useObservable(pcsState);
  return (
    <Stack class="card-choices">
      <Section title="테마">
        <Segmented
          id="pcs-theme-chips"
          variant="chips"
          value={theme}
          onChange={setPcsTheme}
          options={PCS_THEMES}
        />
      </Section>
      <Section title="배치">
        <Segmented
          id="pcs-layout-chips"
          variant="chips"
          class="in-lines"
          value={layout}
          onChange={setPcsLayout}
          options={PHOTO_CARD_LAYOUTS}
        />
      </Section>
      <Section title="사진">
        {takesPair(layout) && <PairFields />}
        <Field id="pcs-fit-mode" label="사진 맞춤">
          <Select {...pcsState.bind('fitMode')} options={FITS} />
        </Field>
      </Section>
      <Section
        title="문구"
        actions={
          <Checkbox id="pcs-show-footer" {...pcsState.bind('showFooter')}>
            하단 명함바 표시
          </Checkbox>
        }
      >
        <FormGrid>
          <Field id="pcs-headline" label="대표 제목" span="full">
            <TextInput {...pcsState.bind('headline')} />
          </Field>
          <Field id="pcs-eyebrow" label="제목 위 작은 문구" span="full">
            <TextInput {...pcsState.bind('eyebrow')} />
          </Field>
          <Field id="pcs-sub-caption" label="보조 설명" span="full">
            <TextInput {...pcsState.bind('subCaption')} placeholder="예: 갈바 프레임 + 전후광 채널간판" />
          </Field>
          <Field id="pcs-brand-name" label="상호">
            <TextInput {...pcsState.bind('brandName')} />
          </Field>
          <Field id="pcs-brand-phone" label="연락처">
            <TextInput {...pcsState.bind('brandPhone')} />
          </Field>
        </FormGrid>
      </Section>
    </Stack>
  );
}

function Preview() {
  const choices = useObservable(pcsState);
  const report = useObservable(reportDraft);
  // Keeps the same object until the choices or the report change. A new object at each render
  // would look like a new request to the canvas hook, even when nothing on the card is different.
  const request = useMemo(() => ({ choices, report }), [choices, report]);
  // The size comes back from the hook, not from the choices. While its width is 0 the label above
  // the canvas stays empty instead of reading "0 × 0 px".
  const { ref, size } = useCardCanvas(request, renderPcsToTargetCanvas);
  return (
    <Stack class="card-preview">
      <p class="hint">
        <b id="pcs-canvas-spec-label">
          {size.width > 0 &&
            `${size.width} × ${size.height} px · 고해상도 PNG (${PCS_THEMES[choices.theme].name})`}
        </b>{' '}
        복사한 카드는 블로그 편집기나 카톡 대화방에 Ctrl+V로 붙여넣을 수 있습니다.
      </p>
      <div class="card-stage">
        <canvas id="pcs-preview-canvas" ref={ref} role="img" aria-label="홍보카드 미리보기" />
      </div>
    </Stack>
  );
}

function Footer() {
  // `pairCount` is passed as the selector, so the footer works with the number alone and not with
  // the whole report. The buttons wrap their commands in arrow functions, which keeps the click
  // event from arriving as an argument.
  const pairs = useObservable(reportDraft, pairCount);
  return (
    <>
      {pairs > 1 && (
        <Button id="pcs-batch-btn" onClick={() => downloadAllPcsPairsBatch()}>
          📚 전체 사진 {pairs}세트 각각 PNG 일괄 저장
        </Button>
      )}
      <Spacer />
      <Button onClick={() => closePhotoCardStudioModal()}>닫기</Button>
      <Button onClick={() => copyPcsCanvasToClipboard()}>📋 클립보드 이미지 복사 (블로그·카톡 Ctrl+V)</Button>
      <Button variant="primary" onClick={() => downloadPcsCurrentPng()}>
        💾 현재 디자인 고화질 PNG 저장
      </Button>
    </>
  );
}

/**
 * The two columns share no props: they meet in `pcsState` and in the draft of the photo report,
 * both of which live outside the window. Closing it runs `forgetCardPictures`, from the module
 * through which the printed report reads its pictures too.
 */
export const PhotoCardWindow = () => (
  <Modal id={PHOTO_CARD_MODAL} size="xl" class="photo-cards" keepsDraft onClose={forgetCardPictures}>
    <ModalContent
      title="🎨 프리미엄 블로그 · 인스타 · 당근 · 카톡 홍보카드 디자인 스튜디오"
      footer={<Footer />}
    >
      <Columns grow template="390px 1fr">
        <Choices />
        <Preview />
      </Columns>
    </ModalContent>
  </Modal>
);
