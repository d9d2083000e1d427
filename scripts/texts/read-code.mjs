// Finds the translated texts of a TypeScript module.
import { parseSync, Visitor } from 'oxc-parser';

const textCalls = new Set(['translateText', 'translateEscaped', 'translateHtml', 'markForTranslation']);
const pluralCalls = new Set(['translatePlural', 'translatePluralEscaped']);
const keyCalls = new Set(['translateKey', 'hasTranslationKey']);
/**
 * Nodes that surround an expression without changing its value, such as `('Save' as string)`.
 */
const wrappers = new Set([
  'ParenthesizedExpression',
  'TSAsExpression',
  'TSSatisfiesExpression',
  'TSNonNullExpression',
  'TSTypeAssertion',
]);

/**
 * Calls itself, since wrappers can be nested. A missing node comes back as it is, so callers can
 * pass an absent argument.
 */
const unwrap = (node) => (wrappers.has(node?.type) ? unwrap(node.expression) : node);

/** The literal texts that an expression can be; none for a variable, whose texts are marked where it gets them. */
export function literalTexts(expression) {
  const node = unwrap(expression);
  switch (node?.type) {
    case 'Literal':
      return typeof node.value === 'string' ? [node.value] : [];
    case 'TemplateLiteral':
      // Without expressions a template has exactly one part, and `cooked` is its text with the
      // escapes resolved.
      if (node.expressions.length > 0)
        throw new Error('a text made by a template is never translated; use a {name} placeholder');
      return [node.quasis[0].value.cooked];
    case 'ConditionalExpression':
      return [...literalTexts(node.consequent), ...literalTexts(node.alternate)];
    case 'LogicalExpression':
      return [...literalTexts(node.left), ...literalTexts(node.right)];
    case 'BinaryExpression': {
      const [left, right] = [literalTexts(node.left), literalTexts(node.right)];
      // `'a' + 'b'` is one text, and so is a longer chain, since the left side is joined first. A
      // variable gives no text and a choice gives two, so both are refused.
      if (left.length !== 1 || right.length !== 1) {
        throw new Error('a text put together with + is never translated; use a {name} placeholder');
      }
      return [left[0] + right[0]];
    }
    default:
      return [];
  }
}

/**
 * Skips computed names and finds quoted ones through `value`. A spread has no key and never
 * matches.
 */
const findProperty = (object, name) =>
  object.properties.find(({ key, computed }) => !computed && (key?.name ?? key?.value) === name)?.value;

/** The values of a label table, given as a literal or as the name of one in the same module. */
function tableValues(node, constants) {
  // A name that isn't declared in the module gives no values. Spreads and values that aren't text
  // stay in the list, and `literalTexts` finds nothing in them.
  const table = unwrap(node?.type === 'Identifier' ? constants.get(node.name) : node);
  if (table?.type === 'ObjectExpression') return table.properties.map((property) => property.value);
  return table?.type === 'ArrayExpression' ? table.elements : [];
}

/**
 * Returns the texts, each with its place and, where the code names one, its key; the keys that are used without a text;
 * and what is wrong.
 */
export function readCode(source, file) {
  const found = { texts: [], keys: [], faults: [] };
  const { program, errors } = parseSync(file, source);
  if (errors.length > 0) return { ...found, faults: [`${file} can't be parsed: ${errors[0].message}`] };

  // Filled in a pass of its own, so that a call can name a table declared further down. It goes by
  // name alone, without scopes: of two declarations with one name, the later is kept.
  const constants = new Map();
  const placeOf = (node) => `${file}:${source.slice(0, node.start).split('\n').length}`;
  // Errors thrown while reading one node become a fault with its place, and the visit goes on to
  // the next node.
  const collect = (node, read) => {
    const place = placeOf(node);
    try {
      read((value, key) => found.texts.push({ value, key, place }));
    } catch (error) {
      found.faults.push(`${place} ${error.message}`);
    }
  };

  new Visitor({
    VariableDeclarator: ({ id, init }) => void constants.set(id.name, init),
  }).visit(program);

  new Visitor({
    CallExpression(call) {
      // Undefined for a call such as `a.translateText()`, so only direct calls by name count.
      const name = call.callee.name;
      const [first, second] = call.arguments;
      collect(call, (add) => {
        if (textCalls.has(name)) for (const text of literalTexts(first)) add(text);
        if (pluralCalls.has(name)) {
          // Two variables give two empty lists, which is fine: nothing is added. A literal beside
          // a variable, or a choice between literals, is a fault.
          const [one, other] = [literalTexts(first), literalTexts(second)];
          if (one.length !== other.length || one.length > 1) throw new Error(`${name} takes one literal pair`);
          if (one.length === 1) add({ one: one[0], other: other[0] });
        }
        if (name === 'translateOnRead') {
          for (const value of tableValues(first, constants)) for (const text of literalTexts(value)) add(text);
        }
        if (keyCalls.has(name)) for (const key of literalTexts(first)) found.keys.push({ key, place: placeOf(call) });
      });
    },
    ObjectExpression(object) {
      const keyNode = unwrap(findProperty(object, 'i18n'));
      // Most object literals end here: only those with a literal `i18n` key matter.
      if (typeof keyNode?.value !== 'string') return;
      collect(object, (add) => {
        const [label] = literalTexts(findProperty(object, 'label'));
        // Without a literal label only the key is known, and `makeCatalog` checks that some text
        // has it. With one, the label is recorded together with the key, so that the two can be
        // compared.
        if (label === undefined) found.keys.push({ key: keyNode.value, place: placeOf(object) });
        else add(label, keyNode.value);
      });
    },
  }).visit(program);
  return found;
}
