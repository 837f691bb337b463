import { MAX_SEARCH_LENGTH } from '@qor/core/limits';
import { id } from '@qor/core/payloads';
import { text } from '@qor/core/text-schema';
import * as z from 'zod';

export const byId = z.strictObject({ id });
export const search = text(0, MAX_SEARCH_LENGTH);
