// Imports all widgets, including those of the second part and of dialogs.
import.meta.glob(['../widgets/index.ts', '../widgets/*/later.ts', '../widgets/*/*.dialogs.ts'], { eager: true });

import '../textDrafts';
import '../textEditing/later';
