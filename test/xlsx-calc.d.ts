declare module 'xlsx-calc' {
  import type { WorkBook } from '@e965/xlsx';

  /** Calculates every formula of a workbook in place. */
  function calculate(book: WorkBook): void;
  namespace calculate {
    /** Functions that the library lacks; with `override` also those that it has. */
    function import_functions(
      functions: Record<string, (...args: never[]) => unknown>,
      options?: { override?: boolean },
    ): void;
  }
  export default calculate;
}
