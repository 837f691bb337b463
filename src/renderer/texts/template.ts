/*
 * Joins the template wording into one object. `batch` and `guide` stay nested, so their `title`
 * can't replace the one from `templateImport`.
 */
import { templateBatch } from './template-batch';
import { templateFields } from './template-fields';
import { templateForm } from './template-form';
import { templateGuide } from './template-guide';
import { templateImport } from './template-import';
import { templateLibrary } from './template-library';

/**
 * Where spread objects share a key, the later one wins.
 */
export const template = {
  ...templateImport,
  ...templateLibrary,
  batch: templateBatch,
  guide: templateGuide,
  ...templateFields,
  ...templateForm,
};
