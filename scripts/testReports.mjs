// Converts the JSON reports of Vitest and Playwright into a common format: the counts, and the tests that only passed on a retry.

import { stripVTControlCharacters } from 'node:util';

export function readUnitReport({ numPassedTests, numFailedTests, testResults }, root) {
  const retried = testResults.flatMap(({ name, assertionResults }) =>
    assertionResults
      // a passed test still contains the messages of its failed attempts
      .filter(({ status, failureMessages }) => status === 'passed' && failureMessages?.length > 0)
      .map(({ fullName, failureMessages }) => ({ name: `${name.replace(root, '')} › ${fullName}`, reason: failureMessages[0] })),
  );
  return { passed: numPassedTests, failed: numFailedTests, retried };
}

const specsOf = ({ specs = [], suites = [] }) => [...specs, ...suites.flatMap(specsOf)];

export function readJourneyReport(report) {
  const retried = specsOf(report).flatMap(({ file, title, tests }) =>
    tests
      .filter(({ status }) => status === 'flaky')
      .map(({ results: [{ error }] }) => ({
        name: `${[file, error?.location?.line].filter(Boolean).join(':')} › ${title}`,
        reason: stripVTControlCharacters(error?.message ?? ''),
      })),
  );
  return { passed: report.stats.expected + report.stats.flaky, failed: report.stats.unexpected, retried };
}
