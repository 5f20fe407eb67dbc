import type { Pending } from '../framework/standIns';

export default {
  TavrinTableEditorService: { meanwhile: 'Tables are edited as text.' },
  ControlServiceArrowNavigation: { meanwhile: 'The table has no selected cell.' },
  SelectReferenceDialog: { meanwhile: 'No entry can be chosen.' },
  ElementDetailsDialog: { meanwhile: 'Fields keep their settings.' },
  DependencySettingsDialog: { meanwhile: 'Dependencies keep their settings.' },
  enterControlEditMode: { meanwhile: 'Values are not edited in place.' },
  ElementDetailsDialog: { meanwhile: 'Fields keep their settings.' },
  ListElementHeaderDialog: { meanwhile: 'Columns have no menu.' },
  SwitchVisibleElementsDialog: { meanwhile: 'All fields are shown.' },
} satisfies Pending;
