// The sanitizer empties an unsafe `href`, and an empty one resolves to the home page. On the body, so that it runs before `$location`.
for (const type of ['click', 'auxclick']) {
  document.body.addEventListener(type, (event) => {
    if (event.target instanceof Element && event.target.closest('a[href=""]')) event.preventDefault();
  });
}

export {};
