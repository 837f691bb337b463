/*
 * Holds what a new workspace starts with: the name and colour of the personal one, the task
 * statuses, and the document types that fit its kind. The texts are Vietnamese and are stored as
 * ordinary data, which users can rename afterwards.
 */
import type { Color } from '@qor/core/colors';
import { StatusCategory } from '@qor/core/tasks';
import { PERSONAL_KIND, type WorkspaceKind } from '@qor/core/workspaces';

export const DEFAULT_PERSONAL = Object.freeze({ name: 'Cá nhân', color: 'teal' } as const);

/**
 * The position in the array becomes the sort order. The list needs a to-do and a done status,
 * since removing a status counts on both being there. The freeze covers the array only; its
 * entries are guarded by their type.
 */
export const DEFAULT_STATUSES: readonly Readonly<{ name: string; category: StatusCategory; color: Color }>[] =
  Object.freeze([
    { name: 'Cần làm', category: StatusCategory.TODO, color: 'amber' },
    { name: 'Đang làm', category: StatusCategory.IN_PROGRESS, color: 'blue' },
    { name: 'Hoàn thành', category: StatusCategory.DONE, color: 'green' },
  ]);

type DefaultType = Readonly<{ name: string; color: Color }>;

const DEFAULT_DOCUMENT_TYPES: readonly DefaultType[] = Object.freeze([
  { name: 'Tờ trình', color: 'blue' },
  { name: 'Đơn xin nghỉ phép', color: 'green' },
  { name: 'Đơn đề nghị', color: 'teal' },
  { name: 'Đề xuất mua hàng', color: 'amber' },
  { name: 'Biên bản', color: 'orange' },
  { name: 'Báo cáo', color: 'violet' },
  { name: 'Công văn', color: 'slate' },
  { name: 'Hợp đồng', color: 'rose' },
]);

const DEFAULT_PERSONAL_DOCUMENT_TYPES: readonly DefaultType[] = Object.freeze([
  { name: 'Đơn từ', color: 'blue' },
  { name: 'Hợp đồng', color: 'teal' },
  { name: 'Hóa đơn', color: 'amber' },
  { name: 'Giấy tờ cá nhân', color: 'violet' },
]);

/**
 * Only the personal kind has a list of its own, and every other kind gets the general one.
 */
export function defaultDocumentTypes(kind: WorkspaceKind): readonly DefaultType[] {
  return kind === PERSONAL_KIND ? DEFAULT_PERSONAL_DOCUMENT_TYPES : DEFAULT_DOCUMENT_TYPES;
}
