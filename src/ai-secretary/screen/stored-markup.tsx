/** Shows the markup of a stored message without trusting it: only known elements and classes are drawn again. */
import { type ComponentChildren, h } from 'preact';
import { useMemo } from 'preact/hooks';

const ELEMENTS = new Set(
  'b br button div h4 li p pre small span strong table tbody td th thead tr ul'.split(' '),
);
/** Their text is code. */
const DROPPED = new Set(['script', 'style', 'template', 'noscript', 'iframe', 'object', 'svg', 'math']);
const KNOWN_CLASS = /^(ais-|tone-|btn|badge$|dimmed$|green$|kakao$|ghost$|danger$)/;

function drawNode(node: Node): ComponentChildren {
  if (node.nodeType === Node.TEXT_NODE) return node.nodeValue;
  if (node.nodeType !== Node.ELEMENT_NODE) return null;
  const { localName, classList } = node as Element;
  if (DROPPED.has(localName)) return null;
  const children = [...node.childNodes].map(drawNode);
  if (!ELEMENTS.has(localName)) return children;
  const names = [...classList].filter((name) => KNOWN_CLASS.test(name)).join(' ');
  const isButton = localName === 'button';
  return h(
    localName,
    { class: names || undefined, ...(isButton && { disabled: true }) },
    ...(localName === 'br' ? [] : children),
  );
}

/** A parsed document is inert: it runs no script and loads no picture. */
export const StoredMarkup = ({ html }: { html: string }) =>
  useMemo(
    () => <>{[...new DOMParser().parseFromString(html, 'text/html').body.childNodes].map(drawNode)}</>,
    [html],
  );
