/** The values of a text's placeholders. Records may nest. */
export type TextParams = Readonly<Record<string, unknown>>;

/**
 * Fills placeholders such as `{coin}` and `{cardConfig.website}`. One without a value stays as
 * written. So does a text without params: its double-brace ones are for `ReplaceParametersProvider`.
 */
export class InterpolatedTranslateParser {
  readonly templateMatcher = /\{\s?([^{}\s]*)\s?\}/g;

  interpolate(text: string, params?: TextParams): string {
    if (!params) return text;
    return text.replace(this.templateMatcher, (placeholder, name: string) => {
      const value = name ? valueOf(name, params) : undefined;
      return String((value as string | number | null | undefined) ?? placeholder);
    });
  }
}

export function translateParserFactory(): InterpolatedTranslateParser {
  return new InterpolatedTranslateParser();
}

/** Looks at own fields only, or `{constructor}` would have a value. */
function valueOf(name: string, params: TextParams): unknown {
  return name.split('.').reduce<unknown>((record, field) => {
    const known = typeof record === 'object' && record !== null && Object.hasOwn(record, field);
    return known ? (record as TextParams)[field] : undefined;
  }, params);
}
