/*
 * Draws one sidebar banner at a time, reports it when it becomes visible, and moves on by a timer.
 * The slot takes the list and position from the shared slide object, picks the banner and passes
 * it to the card, which lays out badge, dots, picture and text. Clicks and timer ticks don't
 * change anything here directly: they call into banners.ts, whose patches to slide redraw the
 * slot. The slot's subscription therefore also serves the card, which reads slide without one.
 */
import { useEffect, useRef } from 'preact/hooks';
import { cx, useObservable } from '../../ui';
import {
  countImpression,
  onSidebarAdBannerClick,
  showNextBanner,
  shownBanners,
  slide,
  stepSidebarAdSlide,
} from './banners';
import {
  type BannerStyle,
  badgeOf,
  bannerStyle,
  linkOf,
  type SidebarBanner,
  secondsOf,
  toneOf,
} from './rules';

/** The program shows no smaller text. */
const LEAST_TEXT = 12;
const px = (length: number) => `${length}px`;
/**
 * Sizes from the banner's style are raised to the minimum: 9 becomes 12px, 16 stays 16px.
 */
const textSize = (size: number) => px(Math.max(LEAST_TEXT, size));

function Picture({ banner, style }: { banner: SidebarBanner; style: BannerStyle }) {
  if (!banner.image_url) return null;
  // Beside text the picture is a square icon. Here "auto" counts as cover, because anything but
  // "contain" does.
  if (banner.layout_type !== 'image') {
    const fit = style.imgFit === 'contain' ? 'contain' : 'cover';
    const size = { width: px(style.iconSize), height: px(style.iconSize) };
    return <img class="banner-icon" src={banner.image_url} alt="" style={{ ...size, objectFit: fit }} />;
  }
  // With "auto" a low picture keeps its own height and a tall one is capped at 280px. The other
  // fits get the fixed height from the style.
  const height = style.imgFit === 'auto' ? { maxHeight: px(280) } : { height: px(style.imgHeight) };
  // The fallback is the reverse of the icon's: anything but "cover" shows the whole picture.
  const fit = style.imgFit === 'cover' ? 'cover' : 'contain';
  return (
    <img
      class="banner-picture"
      src={banner.image_url}
      alt=""
      style={{ ...height, objectFit: fit, borderRadius: px(style.imgRadius) }}
    />
  );
}

function BannerCard({ banner, banners }: { banner: SidebarBanner; banners: readonly SidebarBanner[] }) {
  const style = bannerStyle(banner.style_config);
  const badge = badgeOf(banner);
  // A single banner needs no dots. It gets an arrow instead if it has a link, but the header
  // appears for it only when there is a badge.
  const isOnly = banners.length === 1;
  const link = linkOf(banner);
  // A banner whose effect is "none" never fades, whatever the shared flag says.
  const isFading = slide.get().isFading && banner.transition_effect !== 'none';
  // Without a link there is nothing to press, so a plain div keeps the card out of the tab order.
  const Body = link ? 'button' : 'div';
  return (
    // The whole card takes the mouse. The button in it is for the keyboard, and its clicks arrive here too.
    <div
      class={cx('sidebar-banner', toneOf(banner), isFading && 'fading')}
      style={{
        borderRadius: px(style.cardRadius),
        padding: px(style.cardPadding),
        textAlign: style.textAlign,
      }}
      title={link ? '클릭하여 자세히 보기' : undefined}
      onClick={link ? () => onSidebarAdBannerClick(banner.id) : undefined}
    >
      {(badge || !isOnly) && (
        <header>
          {badge && (
            <span class="banner-badge" style={{ fontSize: textSize(style.badgeSize) }}>
              {badge}
            </span>
          )}
          {isOnly
            ? link && <span aria-hidden="true">↗</span>
            : banners.map(({ id }, i) => (
                <button
                  key={id}
                  class="banner-dot"
                  aria-label={`${i + 1}번째 안내`}
                  aria-current={id === banner.id}
                  onClick={(event) => stepSidebarAdSlide(i, event)}
                />
              ))}
        </header>
      )}
      <Body class={banner.layout_type === 'image' ? 'banner-body' : 'banner-body banner-row'}>
        <Picture banner={banner} style={style} />
        <div class={cx('banner-text', style.textWrap)}>
          {banner.title && <strong style={{ fontSize: textSize(style.titleSize) }}>{banner.title}</strong>}
          {banner.subtitle && (
            <span style={{ fontSize: textSize(style.subtitleSize) }}>{banner.subtitle}</span>
          )}
        </div>
      </Body>
    </div>
  );
}

export function SidebarBannerSlot() {
  const { index, turn } = useObservable(slide);
  const slot = useRef<HTMLDivElement>(null);
  // A ref, not state: the timer reads the latest value, and moving the mouse neither redraws the
  // slot nor restarts the timer.
  const isHovered = useRef(false);
  const banners = shownBanners();
  // The index can point past the end when the list has become shorter. With index 2 and two
  // banners left, the first is shown.
  const banner = banners[index] ?? banners[0];
  const canRotate = banners.length > 1;
  useEffect(() => {
    if (!banner) return undefined;
    // A phone and a narrow window have no room for the slot.
    const visibility = new IntersectionObserver((entries) => {
      // Several changes may arrive in one batch; the last entry is the present state.
      if (entries.at(-1)!.isIntersecting) countImpression(banner);
    });
    // The ref is set by now: effects run after drawing, and the slot is drawn whenever there is a
    // banner.
    visibility.observe(slot.current!);
    return () => visibility.disconnect();
    // Also when the list was read: one from the cache is shown before the cloud can count it.
  }, [banner?.id, turn]);
  // Depends on turn, which a click on a dot raises. The old timer is then cleared and a new one
  // started, so the chosen banner is not cut short by a tick that was nearly due.
  useEffect(() => {
    if (!canRotate || !banner) return undefined;
    const timer = setInterval(() => {
      // A tick under the mouse or in a hidden tab is dropped, not postponed. The banner then stays
      // until a later tick finds neither.
      if (!isHovered.current && !document.hidden) showNextBanner();
    }, secondsOf(banner) * 1000);
    return () => clearInterval(timer);
  }, [turn, canRotate]);
  // Must stay below the hooks, which have to run in the same order on every drawing.
  if (!banner) return null;
  return (
    <div
      ref={slot}
      onMouseEnter={() => {
        isHovered.current = true;
      }}
      onMouseLeave={() => {
        isHovered.current = false;
      }}
    >
      <BannerCard key={banner.id} banner={banner} banners={banners} />
    </div>
  );
}
