/*
 * Checks, with a print call that fails, that a job's PDF sits one folder below the temporary
 * folder while it prints and is gone afterwards.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import type { PaperJob } from '../../port';
import { createWindowsPrinters } from './printers';

/**
 * Vitest moves vi.mock above the imports, so the function it uses has to be hoisted too.
 */
const print = vi.hoisted(() => vi.fn<(file: string) => Promise<void>>());
vi.mock('pdf-to-printer', () => ({ default: { print } }));
// The printers module loads winspool.drv as soon as it is imported, which this replaces.
vi.mock('koffi', () => ({ default: { struct() {}, load: () => ({ func() {} }) } }));

it('the readable PDF lies only in the folder that every start empties, and only until its job ends', async () => {
  const data = mkdtempSync(join(tmpdir(), 'qor-print-'));
  onTestFinished(() => rmSync(data, { recursive: true }));
  const temp = join(data, 'temp');
  const seen: string[] = [];
  print.mockImplementation(async (file) => {
    // Two levels up is the temporary folder only if the ../ in the title has changed nothing.
    seen.push(dirname(dirname(file)), readFileSync(file, 'utf8'));
    throw new Error('Out of paper');
  });
  const job: PaperJob = {
    printer: '',
    title: '../../Hợp đồng',
    copies: 1,
    isCollated: true,
    isColor: false,
    duplex: 'simplex',
    paper: 'A4',
  };
  await expect(createWindowsPrinters(temp).print(Buffer.from('%PDF'), job)).rejects.toThrow('Out of paper');
  expect([seen, readdirSync(temp)]).toEqual([[temp, '%PDF'], []]);
});
