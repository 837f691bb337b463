/*
 * Checks the way of a document by turning its steps into one line of `name:state` pairs, so that a
 * single comparison covers order, names and states. The cases vary the trail, the dates and the
 * workspace's own statuses.
 */
import { expect, it } from 'vitest';
import { type DocumentProgress, documentSteps, type NamedStatus } from './document-steps';
import { DOCUMENT_STATUSES } from './documents';

const own: NamedStatus[] = [
  { id: 'signing', name: 'Chờ ký', baseStatus: 'pending' },
  { id: 'stamping', name: 'Chờ đóng dấu', baseStatus: 'pending' },
];
/**
 * Properties left out describe a new draft. A step shows its own name if it has one, or else its
 * fixed status.
 */
const line = (document: Partial<DocumentProgress>, ownStatuses?: NamedStatus[]) =>
  documentSteps(
    {
      status: 'draft',
      customStatusId: null,
      statusTrail: [],
      submittedOn: null,
      completedOn: null,
      ...document,
    },
    ownStatuses,
  )
    .map(({ name, status, state }) => `${name ?? status}:${state}`)
    .join(' ');

// Skipped steps occur only in an archived document, beyond the furthest point that its trail or
// dates prove. In the last case the trail proves just the draft at index 0, but `submittedOn`
// proves index 2, so the steps from index 3 up to the archive are skipped.
it.each<[string, Partial<DocumentProgress>, string]>([
  [
    'a new draft',
    {},
    'draft:current pending:ahead submitted:ahead reviewing:ahead approved:ahead completed:ahead archived:ahead',
  ],
  [
    'a rejected and archived document',
    {
      status: 'archived',
      statusTrail: ['draft', 'submitted', 'submitted', 'rejected', 'rejected', 'archived'],
    },
    'draft:passed pending:passed submitted:passed reviewing:passed rejected:passed completed:skipped archived:current',
  ],
  [
    'a rejected document that went back to work',
    { status: 'pending', statusTrail: ['rejected', 'pending'] },
    'draft:passed pending:current submitted:ahead reviewing:ahead approved:ahead completed:ahead archived:ahead',
  ],
  [
    'a draft that was archived',
    { status: 'archived', statusTrail: ['draft', 'archived'] },
    'draft:passed pending:skipped submitted:skipped reviewing:skipped approved:skipped completed:skipped archived:current',
  ],
  [
    'an archived document whose dates show more than its trail',
    { status: 'archived', submittedOn: '2026-03-01' },
    'draft:passed pending:passed submitted:passed reviewing:skipped approved:skipped completed:skipped archived:current',
  ],
])('shows the way of %s', (_, document, steps) => {
  expect(line(document)).toBe(steps);
});

it("shows a workspace's own names, and the plain status only for a document without one of them", () => {
  expect(line({ status: 'pending', customStatusId: 'stamping' }, own)).toMatch(
    /^draft:passed Chờ ký:passed Chờ đóng dấu:current submitted:ahead /,
  );
  // No own status has this id, so the plain step is put before the named ones. Without it no step
  // would match the document, and all would be ahead.
  expect(line({ status: 'pending', customStatusId: 'removed' }, own)).toMatch(
    /^draft:passed pending:current Chờ ký:ahead Chờ đóng dấu:ahead submitted:ahead /,
  );
});

// With an empty trail, `rejected` gets its place from the status itself, which takes the
// decision's slot in the line.
it.each(DOCUMENT_STATUSES)('has a place for a document that is %s', (status) => {
  expect(line({ status }).match(/\w+:current/g)).toEqual([`${status}:current`]);
});
