import { expect, test } from 'vitest';
import { MemoryDatabase, type Value } from './engine';

test.each<[string, Value]>([
  ['text with a byte order mark', '\uFEFFinkwell'],
  ['the empty text', ''],
  ['characters outside the basic plane', 'Ἰλιάς 🖋'],
  ['a whole number above 32 bits', 1_900_000_000_000],
  ['a number beyond the safe ones', 9_007_199_254_740_993n],
  ['a fraction', -0.25],
  ['bytes', new Uint8Array([0, 255, 1])],
  ['no bytes', new Uint8Array()],
  ['null', null],
])('%s comes back as it was stored', (_, value) => {
  expect(MemoryDatabase.empty().first('SELECT :value AS value', { ':value': value })).toEqual({ value });
});

test('a text is stored without zero characters', () => {
  const { text } = MemoryDatabase.empty().first('SELECT :text AS text', { ':text': 'ink\0\0well\0' }) ?? {};
  expect(text).toBe('inkwell');
});

test('a parameter that is missing, undefined or misspelt is refused instead of stored as null', () => {
  const db = MemoryDatabase.empty();
  db.run('CREATE TABLE t(a, b); CREATE TABLE u(c);');
  const insert = 'INSERT INTO t VALUES (:a, :b)';
  expect(() => db.run(insert, { ':a': 1 })).toThrow('No value for :b');
  expect(() => db.run(insert, { ':a': 1, ':b': undefined } as never)).toThrow('No value for :b');
  expect(() => db.run(insert, { ':a': 1, ':b': 2, ':c': 3 })).toThrow('No place for :c');
  expect(() => db.run(`${insert}; DELETE FROM u`, { ':a': 1, ':b': 2 })).toThrow('single statement');
  expect(db.number('SELECT count(*) FROM t')).toBe(0);
});

test('a savepoint that fails undoes only what was done in it', () => {
  const db = MemoryDatabase.empty();
  db.run('CREATE TABLE t(a)');
  const outer = () => {
    db.run('INSERT INTO t VALUES (1)');
    const inner = () => {
      db.run('INSERT INTO t VALUES (2)');
      throw new Error('no');
    };
    expect(() => db.savepoint(inner)).toThrow('no');
  };
  db.savepoint(outer);
  expect(db.rows('SELECT a FROM t')).toEqual([{ a: 1 }]);
  expect(db.inTransaction).toBe(false);
});
