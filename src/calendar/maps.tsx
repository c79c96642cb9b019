/*
 * Builds map search addresses for a place and draws them as links that open in a new tab.
 */
import type { ComponentChildren } from 'preact';
import { settings } from '#settings';
import { state } from '../core/state';
import { quietEmoji } from '../ui';

type MapSetting = 'naverMapSearchUrl' | 'kakaoMapSearchUrl';

function searchUrl(setting: MapSetting, place: string): string | undefined {
  // The workspace's own setting wins; without one the deployment's applies.
  const base = (state.config as Partial<Record<MapSetting, string>>)[setting] || settings[setting];
  // The place goes at the very end, so the base must stop where the search term begins. Encoding
  // keeps 'A/B' one term, as 'A%2FB'.
  return base ? base + encodeURIComponent(place) : undefined;
}

/** The map search for a place; none where the deployment has not set the service's address. */
export const naverMapUrl = (place: string) => searchUrl('naverMapSearchUrl', place);
export const kakaoMapUrl = (place: string) => searchUrl('kakaoMapSearchUrl', place);

interface MapLinkProps {
  url?: string;
  title?: string;
  children: ComponentChildren;
}

export const MapLink = ({ url, children, ...link }: MapLinkProps) =>
  url ? (
    <a {...link} href={url} target="_blank" rel="noreferrer">
      {quietEmoji(children)}
    </a>
  ) : null;
