// Reads the JSON reports of Vitest and Playwright into one form: counts, and the tests that passed only when they were retried.

export function readUnitReport({ numPassedTests, numFailedTests, testResults }, root) {
  const retried = testResults.flatMap(({ name, assertionResults }) =>
    assertionResults
      // a test that passed keeps the messages of its failed attempts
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
      .map(({ results }) => ({ name: `${file} › ${title}`, reason: results[0].error?.message ?? '' })),
  );
  return { passed: report.stats.expected + report.stats.flaky, failed: report.stats.unexpected, retried };
}
