/**
 * The client's icon font only contains the icons of its screens. Icons that users have selected from the complete set have classes
 * such as "lucide-sailboat". When the first of them becomes visible, its style sheet starts an animation with this name, which loads
 * the complete set.
 */
const seen = 'tavrin-icon-of-whole-set';

document.addEventListener('animationstart', function load({ animationName }) {
  if (animationName !== seen) return;
  document.removeEventListener('animationstart', load);
  import('./wholeSet/styles').catch((error) => {
    // there may be no connection, so the next such icon tries again
    console.error(error);
    document.addEventListener('animationstart', load);
  });
});
