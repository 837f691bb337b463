import { spawn } from 'node:child_process';

export interface ProgramEnd {
  /** Null when a signal ended it. */
  code: number | null;
  output: string;
  errors: string;
}

/** Runs a program of the desktop to its end, without a shell. Answers null when it isn't installed. */
export function runProgram(
  program: string,
  args: readonly string[],
  input: Uint8Array | string = '',
): Promise<ProgramEnd | null> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args);
    const texts = { output: '', errors: '' };
    child.stdout.setEncoding('utf8').on('data', (text: string) => {
      texts.output += text;
    });
    child.stderr.setEncoding('utf8').on('data', (text: string) => {
      texts.errors += text;
    });
    child.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'ENOENT') resolve(null);
      else reject(error);
    });
    child.on('close', (code) => resolve({ code, ...texts }));
    // A program that ends early closes its input; its exit code says the rest.
    child.stdin.on('error', () => {});
    child.stdin.end(input);
  });
}
