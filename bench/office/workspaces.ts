/*
 * Fills a database with the workspaces of a small office and returns the details of each beside
 * its share of the work. Everything is made through the program's own label and workspace
 * services, on the one database and clock that the caller passes in. Each fixed workspace gets the
 * same tags and two classifications, while the personal one is only looked up and takes the share
 * that is left.
 */
import type { Color } from '@qor/core/colors';
import { COLORS } from '@qor/core/colors';
import { PERSONAL_KIND } from '@qor/core/workspaces';
import type { Database } from '../../src/main/database/connection';
import { ClassificationOptionService } from '../../src/main/modules/labels/classification-option-service';
import { ClassificationService } from '../../src/main/modules/labels/classification-service';
import { DocumentTypeService } from '../../src/main/modules/labels/document-type-service';
import { TagService } from '../../src/main/modules/labels/tag-service';
import { WorkspaceService } from '../../src/main/modules/workspaces/workspace-service';
import type { WorkspaceDetails } from '../../src/shared/records/workspaces';
import { CLIENTS } from './texts';

/** The workspaces of a small accounting office, and the share of all work that each holds. */
const WORKSPACES = [
  { name: 'Kế toán An Bình', kind: 'company', color: 'blue', share: 0.55 },
  { name: 'Dịch vụ khách lẻ', kind: 'freelance', color: 'orange', share: 0.25 },
  { name: 'Quyết toán thuế cuối năm', kind: 'project', color: 'rose', share: 0.08 },
  { name: 'Chuyển văn phòng', kind: 'custom', color: 'slate', share: 0.04 },
] as const;

const TAGS = ['Gấp', 'Chờ khách', 'Chờ duyệt', 'Thuế', 'Ngân hàng', 'Bảo hiểm', 'Ký số', 'Gọi lại'];
const FIELDS = ['Thuế', 'Sổ sách', 'Tiền lương', 'Bảo hiểm', 'Hợp đồng'];

export interface OfficeWorkspace {
  details: WorkspaceDetails;
  share: number;
}

/**
 * The index wraps round, so a list longer than COLORS starts again at the first color instead of
 * running past the end.
 */
const colorAt = (index: number): Color => COLORS[index % COLORS.length]!;

/** Makes the workspaces with their labels; the personal one gets the rest of the work. */
export function makeWorkspaces(db: Database, now: () => number): OfficeWorkspace[] {
  const workspaces = new WorkspaceService({ db, now, documentTypes: new DocumentTypeService({ db, now }) });
  const tags = new TagService({ db, now });
  const classifications = new ClassificationService({ db, now });
  const options = new ClassificationOptionService({ db, now });

  const classify = (workspaceId: string, name: string, optionNames: readonly string[]) => {
    const { id: classificationId } = classifications.create({ workspaceId, name });
    for (const [index, option] of optionNames.entries()) {
      options.create({ classificationId, name: option, color: colorAt(index) });
    }
  };

  workspaces.ensurePersonal();
  // The assertion holds because ensurePersonal has run just before; without it the list might have
  // no such workspace.
  const personal = workspaces.list().find(({ kind }) => kind === PERSONAL_KIND)!;
  // The share is split off here, so that create gets the name, kind and color alone.
  const made = WORKSPACES.map(({ share, ...workspace }) => {
    const { id: workspaceId } = workspaces.create(workspace);
    for (const [index, name] of TAGS.entries()) tags.create({ workspaceId, name, color: colorAt(index) });
    classify(workspaceId, 'Khách hàng', CLIENTS);
    classify(workspaceId, 'Mảng việc', FIELDS);
    // Read after the labels are made, since callers take tags from these details without a check.
    return { details: workspaces.details({ id: workspaceId }), share };
  });
  // The fixed shares come to 0.92, so about 0.08 is left, give or take the rounding of
  // floating-point sums. New entries in WORKSPACES must keep their sum below 1.
  const rest = 1 - made.reduce((sum, { share }) => sum + share, 0);
  return [...made, { details: workspaces.details({ id: personal.id }), share: rest }];
}
