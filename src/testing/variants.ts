/** What a service may answer in the place of any value. */
const ODD = [
  ...[undefined, null, true, -1, 1e300, '', 'text', [], [null], {}],
  '<img src="data:," onerror="stolen = 1">',
  '\u202e' + 'x'.repeat(5000),
];

/** A value with each of its fields in turn, at every depth, as each of the odd ones. */
export function variantsOf(value: unknown): unknown[] {
  if (typeof value !== 'object' || value === null) return ODD;
  const inner = Object.entries(value).flatMap(([name, field]) =>
    variantsOf(field).map((odd) =>
      Array.isArray(value) ? value.with(Number(name), odd) : { ...value, [name]: odd },
    ),
  );
  return [...ODD, ...inner];
}
