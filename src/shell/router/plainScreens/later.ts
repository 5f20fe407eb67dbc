// Imports the templates of screens without a controller file, because the router only contains their keys.
import '/templates/AccessManagement/login-not-supported-for-host.html';
import '/templates/apps/fendra/templates/tavrin-fendra-desktop-app-features.html';
import '/templates/apps/fendra/templates/tavrin-fendra-desktop-app-landing-page.html';
import '/templates/authentication/sso-login-dialog.html';
import '/templates/layout/msteams-authenticated.html';
import '/templates/layout/msteams-unsupported.html';
import '/templates/onboarding/mobile-app-landing-page.html';
