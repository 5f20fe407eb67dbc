// Runs before anything is drawn: the user's theme may differ from the system's choice.
try {
  document.documentElement.dataset.startTheme = localStorage.getItem('tavrin-start-theme') || '';
} catch {
  // without storage the system's choice stays
}
