// All widgets, also those that come with the second part or with dialogs.
import.meta.glob(['../widgets/index.ts', '../widgets/*/later.ts', '../widgets/*/*.dialogs.ts'], { eager: true });
