import { TextParams, translateParserFactory } from './interpolated-translate-parser';

/** Gives a text that no catalogue holds: the English one, with its placeholders filled. */
export class MyMissingTranslationHandler {
  private readonly parser = translateParserFactory();

  handle({ key, interpolateParams }: { key: string; interpolateParams?: TextParams }): string {
    return this.parser.interpolate(key, interpolateParams);
  }
}
