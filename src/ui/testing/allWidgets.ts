// All widgets, also those that come with the second part.
import.meta.glob(['../widgets/index.ts', '../widgets/*/later.ts'], { eager: true });
