/*
 * Finds texts by reading syntax, without running anything. Code and templates take separate ways:
 * code is searched for calls that translate and for inline templates, which then go the way of
 * template files, where the `translate` pipes count. Both ways end in `textsOf`, which works out
 * the strings an expression can give. A text used twice is returned twice.
 */
import { BindingPipe, parseTemplate } from '@angular/compiler';
import ts from 'typescript';

/** Finds the English texts that a TypeScript file or a template shows. */
export function collectTexts(path: string, source: string): string[] {
  return path.endsWith('.html') ? textsInTemplate(source) : textsInCode(source);
}

function textsInCode(source: string): string[] {
  return nodesIn(parse(source)).flatMap((node) => {
    if (ts.isCallExpression(node)) return textsInCall(node);
    const isTemplate = ts.isPropertyAssignment(node) && node.name.getText() === 'template';
    return isTemplate ? textsOf(node.initializer).flatMap(textsInTemplate) : [];
  });
}

function textsInCall({ expression, arguments: [argument] }: ts.CallExpression): string[] {
  const callee = expression.getText();
  if (callee === 'translatable') return valuesIn(argument);
  // Goes by the written name, so `this.translate.instant` counts whatever its type is.
  return /\btranslate\.(instant|get)$/.test(callee) ? textsOf(argument) : [];
}

/** All texts of a table, at any depth, without the names of its fields. */
function valuesIn(node: ts.Node): string[] {
  if (ts.isPropertyAssignment(node)) return valuesIn(node.initializer);
  // Asked first, so that a joined text comes out whole: `'a' + 'b'` gives "ab", not its two parts.
  const texts = textsOf(node);
  return texts.length ? texts : childrenOf(node).flatMap(valuesIn);
}

function textsInTemplate(template: string): string[] {
  return pipesIn(parseTemplate(template, '', { preserveWhitespaces: true }).nodes)
    .filter((pipe) => pipe.name === 'translate')
    .map(({ exp }) => template.slice(exp.sourceSpan.start, exp.sourceSpan.end))
    .flatMap((expression) => {
      // In parentheses, since an expression that begins with a brace would be parsed as a block.
      const [statement] = parse(`(${expression})`).statements;
      return textsOf((statement as ts.ExpressionStatement).expression);
    });
}

/** Goes through whatever the parser made, as pipes may stand anywhere. */
function pipesIn(part: unknown, seen = new Set<unknown>()): BindingPipe[] {
  // Objects already seen are skipped, or a reference back to a parent would recurse without end.
  if (typeof part !== 'object' || part === null || seen.has(part)) return [];
  seen.add(part);
  const found = Object.values(part).flatMap((value) => pipesIn(value, seen));
  return part instanceof BindingPipe ? [part, ...found] : found;
}

/** What an expression may give: it may choose between texts, and join parts of a long one. */
function textsOf(node: ts.Node): string[] {
  if (ts.isStringLiteralLike(node)) return [node.text];
  if (ts.isParenthesizedExpression(node)) return textsOf(node.expression);
  if (ts.isConditionalExpression(node)) {
    return [...textsOf(node.whenTrue), ...textsOf(node.whenFalse)];
  }
  // A variable or a call has no text that can be known here.
  if (!ts.isBinaryExpression(node)) return [];
  const [left, right] = [textsOf(node.left), textsOf(node.right)];
  // Other operators choose, as in `name || 'Wallet'`, so the texts of both sides count.
  if (node.operatorToken.kind !== ts.SyntaxKind.PlusToken) return [...left, ...right];
  // Pairs each start with each end: `'Send ' + (all ? 'all' : 'some')` gives "Send all" and "Send
  // some". If one side has no known text, nothing is left, not half a text.
  return left.flatMap((start) => right.map((end) => start + end));
}

function parse(source: string): ts.SourceFile {
  // The last argument sets the parent links, by which `getText` finds its way to the source.
  return ts.createSourceFile('source.ts', source, ts.ScriptTarget.Latest, true);
}

function nodesIn(node: ts.Node): ts.Node[] {
  return [node, ...childrenOf(node).flatMap(nodesIn)];
}

function childrenOf(node: ts.Node): ts.Node[] {
  const children: ts.Node[] = [];
  // `forEachChild` stops at the first truthy result, and `push` returns the new length. Without
  // `void`, only the first child would be found.
  node.forEachChild((child) => void children.push(child));
  return children;
}
