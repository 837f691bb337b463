/*
 * Gives a test office a temporary folder and the services that work with files. The file store is
 * built inside that folder and shared by the attachment and document file services, which also get
 * the office's database and clock. It has to be called while a test is running, because the
 * clean-up is tied to the end of that test.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createFontMetrics } from '@qor/office/font-metrics';
import { onTestFinished } from 'vitest';
import { Mutex } from '../base/mutex';
import { createPaths } from '../base/paths';
import { FileStore } from '../files/file-store';
import { AttachmentService } from './attachments/attachment-service';
import { DocumentFileService } from './documents/document-file-service';
import type { TestOffice } from './test-office';

/** Adds encrypted files to an open office. Everything on the disk goes with the test that asked for it. */
export function openTestFiles(office: TestOffice) {
  const root = mkdtempSync(join(tmpdir(), 'qor-files-'));
  // Registered before anything is written, so the folder also goes when a later line throws.
  onTestFinished(() => rmSync(root, { recursive: true, force: true }));
  // Recursive creation accepts a folder that exists, so asking for a name twice answers the same
  // path.
  const folder = (name: string) => {
    const path = join(root, name);
    mkdirSync(path, { recursive: true });
    return path;
  };
  const paths = createPaths(folder('data'));
  mkdirSync(paths.files, { recursive: true });

  const fileLock = new Mutex();
  const fileStore = new FileStore({ filesDir: paths.files, fileKey: Buffer.alloc(32, 7), fileLock });
  const dependencies = { ...office, fileStore, metrics: () => createFontMetrics(() => null) };
  return {
    paths,
    fileLock,
    fileStore,
    folder,
    /** A file of the user. */
    write: (name: string, content = name) => {
      // The content defaults to the name, so files with different names also differ in content.
      const path = join(folder('source'), name);
      writeFileSync(path, content);
      return path;
    },
    attachments: new AttachmentService(dependencies),
    documentFiles: new DocumentFileService(dependencies),
  };
}
