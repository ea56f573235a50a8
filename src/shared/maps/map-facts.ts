import { z } from 'zod';

export const topologyFormat = 'tolvanex.callout-topology.v1';

const point = z.tuple([z.number(), z.number()]);
const worldPosition = z.object({ x: z.number(), y: z.number(), z: z.number() });

const gate = z.object({
  id: z.number(),
  key: z.string(),
  kind: z.enum(['door', 'breakable']),
  entityKey: z.string(),
  entityType: z.string(),
  model: z.string(),
  min: worldPosition,
  max: worldPosition,
  soundRadius: z.number(),
  probes: z.array(worldPosition),
  defaultOpen: z.boolean(),
  activationCost: z.number(),
  /** The pose of each leaf when closed. */
  closedPoses: z.array(z.object({ position: worldPosition, angles: worldPosition })),
});

const mapFacts = z.object({
  format: z.literal(topologyFormat),
  map: z.string(),
  nav: z.object({
    formatVersion: z.number(),
    fhfChecksum: z.number(),
    gridWorld: z.number(),
    slotCount: z.number(),
  }),
  diagnostics: z.object({
    walkableSlots: z.number(),
    assignedSlots: z.number(),
    coverage: z.number(),
    overlapSlots: z.number(),
  }),
  /** By region id; `level` is the floor on which the region lies, null when it spans both. */
  regions: z.record(
    z.string(),
    z.object({ slotCount: z.number(), center: point.nullable(), level: z.number().nullable() }),
  ),
  sites: z.array(z.object({ letter: z.enum(['A', 'B']), polygon: z.array(point), zMin: z.number() })),
  gates: z.array(gate),
});

/** What `<map>.map.json` says about the map files it was built with. */
export type MapFacts = z.infer<typeof mapFacts>;
/** A door or breakable that opens and closes ways. */
export type MapGate = MapFacts['gates'][number];

export const parseMapFacts = (json: string): MapFacts => mapFacts.parse(JSON.parse(json));
