import { readFile, stat } from 'node:fs/promises';
import { DomainError, ErrorCode } from '@qor/core/errors';
import { MAX_TEMPLATE_BYTES } from '@qor/core/limits';
import type { TableSheet } from '@qor/core/tables';
import type { FontMetrics } from '@qor/office/font-metrics';
import type { RenderedPages } from '@qor/office/page-model';
import type { ReadSheet } from '@qor/office/tables/read-table';
import { USUAL_RIGHTS, writeAtomically } from '../../base/atomic-write';
import { limited } from '../../office/time-limit';

const FOOTER = 'QOR';

/**
 * Moves plain tables between the program and workbooks or printed pages. Each call loads its piece of the office
 * engine when it first needs it, so that the start of the program doesn't wait for any.
 */
export class TableService {
  readonly #metrics: () => FontMetrics;

  /** `metrics` answers a new measuring object: each collects the missing fonts of one rendering. */
  constructor({ metrics }: { metrics: () => FontMetrics }) {
    this.#metrics = metrics;
  }

  async read(sourcePath: string): Promise<ReadSheet[]> {
    const { size } = await stat(sourcePath);
    if (size > MAX_TEMPLATE_BYTES) {
      throw new DomainError(ErrorCode.TEMPLATE_TOO_LARGE, 'The workbook is too large');
    }
    const { readTable } = await import('@qor/office/tables/read-table');
    return limited(readTable)(await readFile(sourcePath));
  }

  async render({ sheets }: { sheets: TableSheet[] }): Promise<RenderedPages> {
    const { renderTables } = await import('@qor/office/tables/render-tables');
    return renderTables(sheets, { metrics: this.#metrics(), footer: FOOTER });
  }

  async save(destination: string, sheets: TableSheet[]): Promise<void> {
    const { writeTables } = await import('@qor/office/tables/write-tables');
    await writeAtomically(destination, [writeTables(sheets)], USUAL_RIGHTS);
  }
}
