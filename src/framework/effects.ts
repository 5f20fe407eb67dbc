import './jquery';
import 'jquery/src/effects.js';
