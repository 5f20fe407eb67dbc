// The sanitizer removes an unsafe `href`, and an empty one would open the home page. The listener is on the body, so that it runs before
// that of `$location`.
for (const type of ['click', 'auxclick']) {
  document.body.addEventListener(type, (event) => {
    if (event.target instanceof Element && event.target.closest('a[href=""]')) event.preventDefault();
  });
}

export {};
