/** The photo to draw on. */
import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { Button, Field, FileButton, NumberInput, SmallButton, useObservable } from '../../../ui';
import {
  isMagnifierShown,
  LAYERS,
  layerPainter,
  MAGNIFIER_SIDE,
  magnifierPlace,
  renderLoupe,
} from '../drawing/stage-drawing';
import { interaction } from '../model/interaction';
import { onFilePicked } from '../model/photo';
import { cursor, leave, move, press, release } from '../model/pointer';
import {
  applyRefPopover,
  cancelActiveDraft,
  cancelFreeRotate,
  commitFreeRotate,
  pickPopPreset,
  syncFreeRotate,
  typeLength,
} from '../model/tools';
import { fitView, stageSize, stepZoom } from '../model/view';
import { settings, workspace } from '../model/workspace';

/** Where an event happened on the stage. */
function pointOf(event: MouseEvent & { currentTarget: HTMLElement }) {
  // Turns window coordinates into coordinates of the stage: with the stage's left edge at 120, a
  // clientX of 300 becomes x 180. currentTarget is set only while the event is being handled, so
  // this must be called directly in the handler.
  const { left, top } = event.currentTarget.getBoundingClientRect();
  return { x: event.clientX - left, y: event.clientY - top };
}

/** Keeps the canvases up to date: once per frame, however much has changed. */
function followChanges(stage: HTMLElement): () => void {
  // The stage stands in the frame's document while the script belongs to the page, so the global
  // window would be the wrong one for frames and observers.
  const view = stage.ownerDocument.defaultView!;
  const canvases = [...stage.querySelectorAll<HTMLCanvasElement>('.mesuro-layer')];
  // Canvas and layer are matched by index. This holds because Stage renders one canvas for each
  // entry of LAYERS, in the same order.
  const painters = canvases.map((canvas, i) => layerPainter(canvas, LAYERS[i]!));
  const magnifier = stage.querySelector<HTMLCanvasElement>('.mesuro-magnifier')!;
  let frame = 0;

  function request() {
    // A pending frame has a non-zero id, so further requests before it runs do nothing.
    frame ||= view.requestAnimationFrame(render);
  }

  function render() {
    // Cleared first, so that a request made during rendering can book the next frame. With the old
    // id left in place, request would do nothing from then on.
    frame = 0;
    // The map runs every painter before the results are looked at. Calling every on the painters
    // themselves would stop at the first false and leave the later layers unpainted.
    const isUpToDate = painters.map((paint) => paint()).every(Boolean);
    if (!isUpToDate) request();
    stage.style.cursor = cursor();
    // Shown before its width is read below, since an element that is not displayed has an
    // offsetWidth of 0.
    magnifier.hidden = !isMagnifierShown();
    if (magnifier.hidden) return;
    const { x, y } = magnifierPlace(magnifier.offsetWidth);
    magnifier.style.translate = `${x}px ${y}px`;
    renderLoupe(magnifier);
  }

  const subscriptions = [workspace, settings, interaction, stageSize].map((source) => source.on(request));
  const observer = new (view as Window & typeof globalThis).ResizeObserver(() =>
    stageSize.set({ width: stage.clientWidth, height: stage.clientHeight }),
  );
  observer.observe(stage);
  // The observer reports later, but fitView needs the size now.
  stageSize.set({ width: stage.clientWidth, height: stage.clientHeight });
  fitView();
  request();
  // Cancelling the frame keeps a render that is already booked from running after the stage is
  // gone.
  return () => {
    observer.disconnect();
    view.cancelAnimationFrame(frame);
    for (const unsubscribe of subscriptions) unsubscribe();
  };
}

const LENGTH_PRESETS = [
  ['🚪출입문폭 900', 900],
  ['🚪양개문 1800', 1800],
  ['🚪문높이 2100', 2100],
  ['1,000', 1000],
  ['🚗신형번호판 520', 520],
  ['🚗구형번호판 335', 335],
  ['🧱블록 390', 390],
  ['🧱벽돌 190', 190],
  ['⬜천장텍스 600', 600],
  ['바닥타일 450', 450],
  ['❄️실외기폭 880', 880],
  ['📦4×8원판 1220', 1220],
  ['2,400', 2400],
] as const;

/**
 * Keyed by the stage of the pending prompt: each entry holds the heading and the label of the
 * field.
 */
const PROMPTS = {
  two: ['📏 실제 기준선 길이 입력', '기준 길이 (mm)'],
  persp_1: ['🔭 두 평행 기준선의 실제 길이', '두 선분의 공통 실제 길이 (mm)'],
  persp_2: ['🔭 교차 방향 기준선 실제 길이', '교차 방향 기준 길이 (mm)'],
} as const;

function LengthPrompt() {
  const prompt = useObservable(workspace, ({ pendingPopStage }) => pendingPopStage);
  const input = useRef<HTMLInputElement>(null);
  const panel = useRef<HTMLElement>(null);
  const stage = prompt?.stage;
  // Runs before the browser paints, so the panel does not jump. It depends on the place alone: a
  // new value at the same place neither moves the panel nor takes the focus again.
  useLayoutEffect(() => {
    if (!stage) return;
    // All of it in view, however low the press was.
    const { style, offsetHeight } = panel.current!;
    // On a stage 600 high, a panel of 320 may start at 600 - 320 - 10 = 270 at the lowest, so a
    // press at 500 puts it at 270. A panel taller than the stage starts at 0.
    const lowest = Math.max(0, stageSize.get().height - offsetHeight - 10);
    style.top = `${Math.min(prompt.at.y, lowest)}px`;
    // The press that opened the prompt still moves the focus to the stage.
    const timer = setTimeout(() => input.current?.focus(), 20);
    // Stops the delayed focus when the prompt closes or moves within those 20 ms.
    return () => clearTimeout(timer);
  }, [prompt?.at]);
  if (!prompt) return null;
  const [title, label] = PROMPTS[prompt.stage];
  return (
    <section ref={panel} class="mesuro-prompt" style={{ left: `${prompt.at.x}px` }}>
      <header>
        <h3>{title}</h3>
        <SmallButton icon="✕" title="닫기" onClick={cancelActiveDraft} />
      </header>
      <Field label={label}>
        <NumberInput
          keepEmpty
          value={prompt.value}
          onChange={typeLength}
          onEnter={applyRefPopover}
          inputRef={input}
        />
      </Field>
      <div class="choice-chips">
        {LENGTH_PRESETS.map(([text, length]) => (
          <button key={text} onClick={() => pickPopPreset(length)}>
            {text}
          </button>
        ))}
      </div>
      <Button variant="primary" onClick={applyRefPopover}>
        기준점 적용 (Enter)
      </Button>
    </section>
  );
}

function RotationBar() {
  // Steps of 0.1 add up to values such as 0.30000000000000004, so the number field shows the angle
  // rounded to one decimal while the buttons go on from the unrounded one.
  const degrees = useObservable(interaction, ({ freeRotDeg }) => freeRotDeg);
  if (useObservable(workspace, ({ tool }) => tool) !== 'rotate') return null;
  return (
    <div class="mesuro-rotation">
      <label for="mesuro-angle">↻ 자유회전</label>
      <input
        type="range"
        aria-label="회전 각도"
        min={-45}
        max={45}
        step={0.1}
        value={degrees}
        onInput={(event) => syncFreeRotate(Number(event.currentTarget.value))}
      />
      <NumberInput
        id="mesuro-angle"
        allowNegative
        value={Number(degrees.toFixed(1))}
        onChange={syncFreeRotate}
      />
      °<SmallButton onClick={() => syncFreeRotate(degrees - 0.1)}>−0.1°</SmallButton>
      <SmallButton onClick={() => syncFreeRotate(degrees + 0.1)}>＋0.1°</SmallButton>
      <SmallButton variant="primary" onClick={commitFreeRotate}>
        적용
      </SmallButton>
      <SmallButton onClick={cancelFreeRotate}>취소</SmallButton>
    </div>
  );
}

const EmptyCard = ({ onSamples }: { onSamples: () => void }) => (
  <div class="mesuro-empty">
    <h2>현장 사진에서 실제 규격을 측정하세요</h2>
    <p>
      사진을 불러오거나 붙여넣은(Ctrl+V) 뒤, 길이를 아는 기준선 하나, 기준 사각형의 네 모서리, 또는 평행한 두
      선으로 실제 치수를 잽니다.
    </p>
    <div class="toolbar-row">
      <FileButton variant="primary" accept="image/*" onFiles={([file]) => onFilePicked(file!)}>
        ＋ 현장 사진 불러오기
      </FileButton>
      <Button onClick={onSamples}>🖼️ 원근 샘플 사진 테스트</Button>
    </div>
  </div>
);

export function Stage({ onSamples, children }: { onSamples: () => void; children: ComponentChildren }) {
  const ref = useRef<HTMLDivElement>(null);
  // Runs once, when the canvases are in the document, and its result is the cleanup. The canvases
  // stay mounted under the empty card, so the elements found here remain the right ones.
  useLayoutEffect(() => followChanges(ref.current!), []);
  const isEmpty = useObservable(workspace, ({ img }) => !img);
  return (
    <div class="mesuro-stage">
      <div
        ref={ref}
        class="mesuro-canvas"
        onPointerDown={(event) => {
          // A second finger would draw between the two.
          if (!event.isPrimary) return;
          // Moves and the release keep coming to this element when the pointer is dragged beyond
          // its edge, so a drag begun here also ends here.
          event.currentTarget.setPointerCapture(event.pointerId);
          press(pointOf(event), event);
        }}
        onPointerMove={(event) => event.isPrimary && move(pointOf(event), event)}
        onPointerUp={(event) => event.isPrimary && release(pointOf(event), event)}
        onPointerCancel={(event) => event.isPrimary && release(pointOf(event), event)}
        onPointerLeave={leave}
        onContextMenu={(event) => event.preventDefault()}
        onWheel={(event) => {
          // Keeps the wheel from scrolling or zooming the page around the stage.
          event.preventDefault();
          // The two factors are reciprocal, so a step in and a step out multiply to 1. A sideways
          // scroll has a deltaY of 0 and would otherwise count as zooming out.
          if (event.deltaY) stepZoom(event.deltaY < 0 ? 1.15 : 1 / 1.15, pointOf(event));
        }}
      >
        {LAYERS.map((_, i) => (
          <canvas key={i} class="mesuro-layer" />
        ))}
        <canvas class="mesuro-magnifier" width={MAGNIFIER_SIDE} height={MAGNIFIER_SIDE} hidden />
      </div>
      {isEmpty && <EmptyCard onSamples={onSamples} />}
      <LengthPrompt />
      <RotationBar />
      {children}
    </div>
  );
}
