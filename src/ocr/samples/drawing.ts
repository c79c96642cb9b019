/** Drawing a made-up paper, so that the studio can be tried without a real one. */

interface TextStyle {
  size?: number;
  bold?: boolean;
  color?: string;
  centred?: boolean;
}

export interface Paper {
  /**
   * The y is the baseline of the letters, not their top as in box; x is the left edge, or the
   * middle when centred.
   */
  text(x: number, y: number, text: string, style?: TextStyle): void;
  box(
    x: number,
    y: number,
    width: number,
    height: number,
    look: { fill?: string; line?: string; thick?: number },
  ): void;
  circle(x: number, y: number, radius: number, color: string): void;
}

/** The drawn page as a JPEG. */
export function drawPaper(
  width: number,
  height: number,
  color: string,
  draw: (paper: Paper) => void,
): string {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d')!;
  // Each method sets all the canvas state it uses, so no call depends on the style left by the one
  // before. Things drawn later cover earlier ones.
  const paper: Paper = {
    text(x, y, text, { size = 14, bold = false, color = '#0f172a', centred = false } = {}) {
      context.font = `${bold ? 'bold ' : ''}${size}px "Malgun Gothic", sans-serif`;
      context.fillStyle = color;
      context.textAlign = centred ? 'center' : 'left';
      context.fillText(text, x, y);
    },
    box(x, y, width, height, { fill, line, thick = 1 }) {
      if (fill) {
        context.fillStyle = fill;
        context.fillRect(x, y, width, height);
      }
      // The outline comes after the fill, which would otherwise hide the inner half of its stroke.
      if (!line) return;
      context.strokeStyle = line;
      context.lineWidth = thick;
      context.strokeRect(x, y, width, height);
    },
    circle(x, y, radius, color) {
      context.strokeStyle = color;
      context.lineWidth = 2;
      context.beginPath();
      context.arc(x, y, radius, 0, Math.PI * 2);
      context.stroke();
    },
  };
  // JPEG has no transparency: without this ground the untouched pixels would come out black. It
  // must be painted before draw runs, or it would cover the page.
  paper.box(0, 0, width, height, { fill: color });
  draw(paper);
  return canvas.toDataURL('image/jpeg', 0.92);
}
