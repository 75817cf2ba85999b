/*
 * Decides what the linter accepts across the project: shared presets first, then the project's own
 * rules, then narrower entries chosen by path. Order matters, because where several entries match
 * a file, the last one to set a rule wins. The later entries guard the structure of `src/`:
 * outside the host, browser globals and Capacitor imports are refused, methods that old web views
 * lack are reported, and two rules from `scripts/` run under the plugin name `house`.
 */
import prettier from 'eslint-config-prettier'
import vue from 'eslint-plugin-vue'
import ts from 'typescript-eslint'
import { floorsRule } from './scripts/floors.mjs'
import { lateFilesRule } from './scripts/lateFiles.mjs'

/** A spread literal keeps fields on one line at the price of their check: a misspelt one passes. */
const plainFields = {
  selector: 'ObjectExpression > SpreadElement > ObjectExpression',
  message: 'Write the fields themselves: a spread literal is not checked for unknown ones.',
}

/**
 * A later setting of a rule replaces its options and does not add to them. That is why
 * `plainFields` is listed again beside the ban on newer methods: without it, files in `src/` would
 * lose that check. It matches `{ ...{ a: 1 } }` but not `{ ...a }`, nor a literal inside a
 * conditional. The entry holding only `ignores` takes its paths out of linting altogether, while
 * `ignores` next to `files` merely narrows that one entry. `eqeqeq` still lets `x == null` pass,
 * which covers undefined as well.
 */
export default ts.config(
  { ignores: ['dist/', 'node_modules/', 'android/', 'ios/', '*.older/', 'src/public/', '.cache/'] },
  ...ts.configs.recommended,
  ...vue.configs['flat/recommended'],
  prettier,
  {
    files: ['**/*.vue'],
    languageOptions: { parserOptions: { parser: ts.parser } },
  },
  {
    rules: {
      'no-undef': 'off', // the type check knows better
      'no-console': 'error',
      eqeqeq: ['error', 'always', { null: 'ignore' }],
      '@typescript-eslint/no-explicit-any': 'error',
      '@typescript-eslint/no-non-null-assertion': 'error',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
      '@typescript-eslint/consistent-type-imports': ['error', { disallowTypeAnnotations: false }],
      'no-restricted-syntax': ['error', plainFields],
      'vue/no-restricted-syntax': [
        'error',
        plainFields,
        {
          selector: 'VElement[name=/^(input|textarea)$/] > VStartTag > VAttribute[key.name.name="model"]',
          message: 'Loses a word that the keyboard still underlines: bind the value, and listen to "input".',
        },
      ],
      'vue/multi-word-component-names': 'off',
      'vue/require-default-prop': 'off',
      'vue/no-v-html': 'error', // server markup passes RichText, which sanitises
      'vue/block-order': ['error', { order: ['script', 'template', 'style'] }],
    },
  },
  {
    files: ['src/host/**', 'scripts/**', 'sandbox/**', 'tests/**', '**/*.test.ts'],
    rules: { 'no-console': 'off' },
  },
  // Only the host knows the platform: everything else asks it.
  {
    files: ['src/**/*.{ts,vue}'],
    ignores: ['src/host/**', 'src/hybrid/**', 'src/main.ts', '**/*.test.ts'],
    rules: {
      'no-restricted-globals': [
        'error',
        ...[
          'localStorage',
          'sessionStorage',
          'fetch',
          'XMLHttpRequest',
          'navigator',
          'history',
          'location',
          'alert',
          'confirm',
        ].map((name) => ({ name, message: 'Use src/host/.' })),
      ],
      'no-restricted-imports': [
        'error',
        { patterns: [{ group: ['@capacitor/*', '@capacitor-community/*', 'capacitor-*'], message: 'Use src/host/.' }] },
      ],
    },
  },
  // The build translates syntax, not methods: phones with an old web view lack these.
  {
    files: ['src/**/*.{ts,vue}'],
    ignores: ['**/*.test.ts', 'src/host/testing.ts'],
    rules: {
      'no-restricted-syntax': [
        'error',
        plainFields,
        {
          selector:
            'CallExpression > MemberExpression.callee[property.name=/^(at|findLast|findLastIndex|toSorted|toReversed|toSpliced|hasOwn|groupBy)$/]',
          message: 'Missing in Chrome 87 and Safari 14, which this app still serves.',
        },
      ],
    },
  },
  // Nothing knows what stands above it, and no area another area's room.
  {
    files: ['src/**/*.{ts,vue}'],
    ignores: ['**/*.test.ts', '**/testing.ts'],
    plugins: { house: { rules: { floors: floorsRule, 'late-files': lateFilesRule } } },
    rules: { 'house/floors': 'error', 'house/late-files': 'error' },
  },
)
