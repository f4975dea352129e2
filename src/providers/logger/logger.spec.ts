/*
 * Checks how the logger turns arguments into one line, what it masks, and which entries a weight
 * lets through. The tests read the entries back through get(), so they see texts as they were
 * stored, after masking.
 */
import { TestBed } from '@angular/core/testing';
import { Logger } from './logger';

/**
 * Does not extend Error, yet counts as one: it has its own prototype and both fields are strings.
 * A plain record with the same fields is written as JSON instead.
 */
class LibraryError {
  name = 'twc.ErrorNOT_AUTHORIZED';
  message = 'not authorized';
}

describe('Logger', () => {
  let logger: Logger;
  const messages = () => logger.get().map(({ msg }) => msg);

  beforeEach(() => {
    // Errors are printed in every mode. The spy keeps the output quiet and lets a test check the
    // call.
    vi.spyOn(console, 'error').mockReturnValue();
    logger = TestBed.inject(Logger);
  });

  // Has more than the 100 characters after "prv" that the pattern asks for. One row swaps the
  // first letter, as any letter may stand there.
  const KEY =
    'xprv9s21ZrQH143K3QTDL4LXw2F7HEK3wJUD2nW2nRk4stbPy6cq3jPPqjiChkVvvNKmPGJxWUtg6LnF5kejMRNNU3TGtRBeJgk33yuGBxrMPHi';

  it.each<[unknown[], string]>([
    [['a', 1, true, null, undefined], 'a 1 true null undefined'],
    [[new Error('x'), new LibraryError()], 'x not authorized'],
    [[{ name: 'record', message: 'of words' }], '{"name":"record","message":"of words"}'],
    [[{ a: 1 }, [2], new Date(0)], '{"a":1} [2] "1970-01-01T00:00:00.000Z"'],
    [['f', () => 1, 'g'], 'f  g'],
    [['key xpriv123 more\nnext line xpriv'], 'key [...]\nnext line [...]'],
    [[{ walletPrivKey: 'abc', b: 1 }], '{"walletPrivKey:[...]'],
    [['xPrivKey stays'], 'xPrivKey stays'],
    [[{ xPrivKey: KEY, next: KEY.replace('x', 't') }], '{"xPrivKey":"[...]","next":"[...]"}'],
  ])('writes %j', (args, text) => {
    logger.debug(...args);
    expect(messages()).toEqual([text]);
  });

  it('replaces only the argument that has no text', () => {
    const loop: { self?: unknown } = {};
    // JSON.stringify throws on a circle. The error is caught for each argument, so "a" and "b"
    // survive.
    loop.self = loop;
    logger.info('a', loop, 'b');
    expect(messages()).toEqual(['a Unknown message b']);
  });

  it('gives the entries up to a weight', () => {
    logger.log('on the console only');
    logger.debug('d');
    logger.error('e');
    logger.info('i');
    logger.warn('w');
    expect(console.error).toHaveBeenCalledWith('[error] e');
    // Weight 2 admits error and warn, hence "ew"; weight 0 admits nothing. The letters keep the
    // order of logging, not that of the weights.
    expect(
      [0, 2, 3, 4].map((weight) =>
        logger
          .get(weight)
          .map(({ msg }) => msg)
          .join(''),
      ),
    ).toEqual(['', 'ew', 'eiw', 'deiw']);
    expect(messages().join('')).toBe('deiw');
  });

  it('finds a level by its weight', () => {
    expect(logger.getWeight('3')).toBe(logger.getDefaultWeight());
    expect(logger.getDefaultWeight()).toMatchObject({ level: 'info', weight: 3 });
    expect(logger.getWeight(5)).toBeUndefined();
  });
});
