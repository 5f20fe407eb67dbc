// The templates of screens that have no controller file to import them. The router only names their keys.
import '/templates/AccessManagement/login-not-supported-for-host.html';
import '/templates/authentication/sso-login-dialog.html';
import '/templates/layout/msteams-unsupported.html';
import '/templates/onboarding/mobile-app-landing-page.html';
