/** Each state, and which marked or contained elements have it. */
const states = { hover: '*', active: '*', 'focus-within': '*', 'focus-visible': ':is(button,input)' };

/** Lets an element with `data-show="hover"`, and what is in it, look like a real hover, so that one picture can hold every state. */
export function forceStates() {
  const rewrite = (rules: CSSRuleList) => {
    for (const rule of rules) {
      if (rule instanceof CSSStyleRule) {
        const selector = Object.entries(states).reduce(
          (text, [state, only]) =>
            text.replaceAll(
              new RegExp(`(?<!\\\\):${state}(?![-\\w])`, 'g'),
              `:is(:${state},${only}:is([data-show~=${state}],[data-show~=${state}] *))`,
            ),
          rule.selectorText,
        );
        if (selector !== rule.selectorText && !rule.selectorText.includes('data-show')) rule.selectorText = selector;
      }
      if ('cssRules' in rule) rewrite(rule.cssRules as CSSRuleList);
    }
  };
  for (const sheet of document.styleSheets) rewrite(sheet.cssRules);
}
