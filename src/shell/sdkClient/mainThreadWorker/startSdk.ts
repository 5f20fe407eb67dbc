// the SDK uses the window in which it runs
import '../../../sdk/mainThread';
