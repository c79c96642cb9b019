import { PARTS } from '../model/engine';
import type { Priced } from '../model/types';
import { Input, MoneyField, NumberField } from './fields';

type Row = Priced & { qty: number };

interface Props<R extends Row> {
  row: R;
  position: number;
  /** Of the name and of the three prices. */
  labels: readonly [name: string, material: string, labour: string, expense: string];
  /** What else becomes of the row when a price is typed: a linked one would come back at the next computation. */
  ownPrice: Partial<R>;
  onChange: (fields: Partial<R>) => void;
}

/** What a row of the bill and one of an analysis are made of. */
export function PricedCells<R extends Row>({ row, position, labels, ownPrice, onChange }: Props<R>) {
  const [name, ...prices] = labels;
  const change = (fields: Partial<Row>) => onChange(fields as Partial<R>);
  return (
    <>
      {(
        [
          ['name', name],
          ['spec', '규격'],
          ['unit', '단위'],
        ] as const
      ).map(([field, label]) => (
        <td key={field}>
          <Input
            label={`${label} ${position}`}
            value={row[field] ?? ''}
            onChange={(typed) => change({ [field]: typed })}
          />
        </td>
      ))}
      <td>
        <NumberField label={`수량 ${position}`} value={row.qty} onChange={(qty) => change({ qty })} />
      </td>
      {PARTS.map((field, at) => (
        <td key={field}>
          <MoneyField
            label={`${prices[at]} ${position}`}
            value={row[field]}
            onChange={(price) => change({ ...ownPrice, [field]: price })}
          />
        </td>
      ))}
    </>
  );
}
