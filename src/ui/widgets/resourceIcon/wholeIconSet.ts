/**
 * The client's own icon font holds what its screens need. Icons that users have chosen from the whole set have classes like
 * "lucide-sailboat"; wherever the first of them comes into view, its style sheet starts an animation of this name.
 */
const seen = 'tavrin-icon-of-whole-set';

document.addEventListener('animationstart', function load({ animationName }) {
  if (animationName !== seen) return;
  document.removeEventListener('animationstart', load);
  import('./wholeSet/styles').catch((error) => {
    // without a connection; the next such icon tries again
    console.error(error);
    document.addEventListener('animationstart', load);
  });
});
