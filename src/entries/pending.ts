import type { Pending } from '../framework/standIns';

export default {} satisfies Pending;
