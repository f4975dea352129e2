import { mkdtempSync, rmSync } from 'node:fs';
import { DatabaseSync } from 'node:sqlite';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Database } from './database';

it('opens a file without writing to it, as the disk may be full', () => {
  const folder = mkdtempSync(join(tmpdir(), 'database-'));
  const file = join(folder, 'notes.sqlite');
  const steps = ['CREATE TABLE notes (text TEXT)'];
  new Database(file, steps).close();
  const reader = new DatabaseSync(file);
  // Another number once someone else has written.
  const readState = () => reader.prepare('PRAGMA data_version').get();
  const state = readState();
  new Database(file, steps).close();
  expect(readState()).toEqual(state);
  new Database(file, [...steps, 'ALTER TABLE notes ADD COLUMN time INTEGER']).close();
  expect(readState()).not.toEqual(state);
  reader.close();
  rmSync(folder, { recursive: true });
});
