import { DomainError, ErrorCode } from '@qor/core/errors';
import { parseJson } from '@qor/core/stored-record';

const TIMEOUT_MS = 15_000;

/** The codes of the server that mean the same here. */
const OWN_CODES: Record<string, ErrorCode> = {
  NOT_FOUND: ErrorCode.NOT_FOUND,
  VALIDATION_FAILED: ErrorCode.VALIDATION,
};

type Fetch = typeof globalThis.fetch;

/** Reads from the maker's server; nothing of the user's is ever sent there. */
export class AccountClient {
  readonly #baseUrl: string;
  readonly #fetch: Fetch;

  constructor(baseUrl: string, fetch: Fetch = globalThis.fetch) {
    this.#baseUrl = baseUrl.replace(/\/+$/, '');
    this.#fetch = fetch;
  }

  /** The body as JSON, or null when it is empty or none. */
  async get(path: string): Promise<unknown> {
    const { response, body } = await this.#ask(path);
    if (response.ok) return body;
    const code = (body as { error?: { code?: unknown } } | null)?.error?.code;
    throw new DomainError(
      OWN_CODES[String(code)] ?? ErrorCode.ACCOUNT_UNAVAILABLE,
      `The account server answered ${response.status}`,
      { status: response.status },
    );
  }

  async #ask(path: string): Promise<{ response: Response; body: unknown }> {
    let response: Response;
    let text: string;
    try {
      response = await this.#fetch(this.#baseUrl + path, {
        headers: { accept: 'application/json' },
        signal: AbortSignal.timeout(TIMEOUT_MS),
      });
      text = await response.text();
    } catch (error) {
      const cause = error instanceof Error ? error.name : String(error);
      throw new DomainError(ErrorCode.ACCOUNT_OFFLINE, 'The account server cannot be reached', { cause });
    }
    return { response, body: parseJson(text) };
  }
}
