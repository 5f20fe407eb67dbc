import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { openDatabase, table } from '../db/database';
import { databaseFile, engine } from '../db/dataFolder';
import { attempt, type Caller, ListNotRead, queuePush, runForCaller } from './caller';

const notes = table<{ id: number; text: string }>('notesOfCallerTest', { columns: ['text'] });

function open() {
  const folder = mkdtempSync(join(tmpdir(), 'tavrin-'));
  const database = openDatabase(folder);
  onTestFinished(() => {
    database.close();
    rmSync(folder, { recursive: true });
  });
  return {
    folder,
    run: (work: () => void) => database.transaction(() => runForCaller({} as Caller, work)),
    texts: () => database.transaction(() => notes.where({}).map(({ text }) => text)),
  };
}

const write = (text: string) => {
  notes.insert({ text });
  queuePush({ to: { users: [1] }, message: { messagetype: 'push', data: text } as never });
};

it('an attempt that fails takes back its own changes and pushes, and is named in the log', () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => log.mockRestore());
  const { run, texts } = open();
  const { pushes } = run(() => {
    write('first');
    attempt('Reminder 5', () => {
      write('second');
      throw new Error('broken');
    });
    write('third');
  });
  expect(texts()).toEqual(['first', 'third']);
  expect(pushes.map(({ message }) => message.data)).toEqual(['first', 'third']);
  expect(log.mock.calls).toEqual([[expect.stringContaining('Reminder 5'), new Error('broken')]]);
});

it('an attempt passes on what ends the whole request: a list that has to be read first, and a full disk', () => {
  const { run, texts, folder } = open();
  const waits = () => {
    throw new ListNotRead(7);
  };
  expect(() => run(() => void attempt('This', waits))).toThrow(ListNotRead);

  const disk = new (engine().DatabaseSync)(databaseFile(folder));
  disk.exec(
    `CREATE TRIGGER full BEFORE INSERT ON "${notes.name}" WHEN new.data LIKE '%large%' BEGIN SELECT RAISE(ROLLBACK, 'disk is full'); END`,
  );
  disk.close();
  const fill = () => {
    write('small');
    attempt('This', () => write('large'));
  };
  expect(() => run(fill)).toThrow('disk is full');
  expect(texts()).toEqual([]);
});
