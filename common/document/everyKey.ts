/** Records are kept by ids that people type: without this accessor, `__proto__` is a key like any other. */
Reflect.deleteProperty(Object.prototype, '__proto__');
