// what the page starts with: the files beside this one and the folders below, without those that come later
import.meta.glob(['./*.ts', './*/index.ts', './*/start.ts', '!./index.ts', '!./widgets/index.ts', '!./*.test.ts', '!./*.dialogs.ts'], {
  eager: true,
});
