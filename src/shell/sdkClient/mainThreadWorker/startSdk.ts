// it serves the window that it runs in
import '../../../sdk/mainThread';
