const missing = () => {
  throw new Error('native LOS sidecar is not built: there are no sight lines or flashes yet');
};

/** Calls of the window bridge about sight lines, flashes and baked rounds. Nothing simulates them yet. */
export const sightLineBridge = {
  'tolvanex:los-native:sim-start': missing,
  'tolvanex:los-native:sim-run': missing,
  'tolvanex:los-native:sim-free': missing,
  'tolvanex:los-native:sim-set-focus': missing,
  'tolvanex:los-native:asset-identity': missing,
  'tolvanex:los-native:flash': missing,
  'tolvanex:los-native:flash-bake': () => null,
  'tolvanex:mapcontrol:baked-round': () => null,
};
