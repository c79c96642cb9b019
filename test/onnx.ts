/** Writes small models in the ONNX format, which is a protocol buffer. */
type Field = [number: number, value: number | string | Uint8Array];

function varint(value: number): number[] {
  return value < 128 ? [value] : [(value % 128) + 128, ...varint(Math.floor(value / 128))];
}

/** A text or bytes: a field with its length in front. */
function message(...fields: Field[]): Uint8Array {
  return Buffer.concat(
    fields.map(([number, value]) => {
      if (typeof value === 'number') return Buffer.from([...varint(number * 8), ...varint(value)]);
      const content = Buffer.from(value as Uint8Array);
      return Buffer.concat([Buffer.from([...varint(number * 8 + 2), ...varint(content.length)]), content]);
    }),
  );
}

const FLOAT = 1;
const INTS = 7;

function node(type: string, inputs: string[], output: string, ints: Record<string, number[]> = {}) {
  return message(
    ...inputs.map((name): Field => [1, name]),
    [2, output],
    [4, type],
    ...Object.entries(ints).map(
      ([name, values]): Field => [
        5,
        message([1, name], ...values.map((value): Field => [8, value]), [20, INTS]),
      ],
    ),
  );
}

function tensor(name: string, shape: number[]) {
  const dimensions = message(...shape.map((size): Field => [1, message([1, size])]));
  return message([1, name], [2, message([1, message([1, FLOAT], [2, dimensions])])]);
}

/**
 * Tells how a page of 224 × 224 is turned: a black mark belongs to its upper left quarter. The classes are 0, 90,
 * 180 and 270 degrees clockwise.
 */
export function markOrientationModel(): Uint8Array {
  /** The quarters in reading order, for each of three colours, against the four classes. */
  const quarterOf = [0, 1, 3, 2];
  const weights = Float32Array.from({ length: 12 * 4 }, (_, at) =>
    quarterOf[at % 4] === Math.floor(at / 4) % 4 ? -1 : 0,
  );
  const initializer = message(
    [1, 12],
    [1, 4],
    [2, FLOAT],
    [8, 'weights'],
    [9, new Uint8Array(weights.buffer)],
  );
  const graph = message(
    [1, node('AveragePool', ['image'], 'quarters', { kernel_shape: [112, 112], strides: [112, 112] })],
    [1, node('Flatten', ['quarters'], 'flat')],
    [1, node('MatMul', ['flat', 'weights'], 'classes')],
    [2, 'orientation'],
    [5, initializer],
    [11, tensor('image', [1, 3, 224, 224])],
    [12, tensor('classes', [1, 4])],
  );
  return message([1, 8], [7, graph], [8, message([1, ''], [2, 13])]);
}
