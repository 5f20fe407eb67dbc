// jQuery's animations. They replace the placeholders of `jquery.ts`, which has always run by the time this file loads.
import 'jquery/src/effects.js';
