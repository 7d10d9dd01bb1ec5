// Publishes the vectors and matrices. The engine and the library take them by names that no script can change.

for (const Class of [Vec2, Vec3, Vec4, Mat4]) Object.defineProperty(globalThis, '__WE' + Class.name, {value: Class});

for (const Class of [Vec2, Vec3, Vec4, Mat3, Mat4]) {
  if (typeof globalThis[Class.name] !== 'function') globalThis[Class.name] = Class;
}
