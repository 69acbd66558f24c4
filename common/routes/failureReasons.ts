/** Why the engine refuses, where somebody acts on it. Its sentences are for the user alone. */
export type FailureReason =
  | 'cancelled'
  /** It ended meanwhile, or could not be reached: the same may be asked again. */
  | 'engine_ended'
  /** The document or the results that a token names are no longer held. */
  | 'model_not_cached'
  /** The case was not calculated with particles. */
  | 'not_calculated'
  /** Its last calculation left out a network that is asked about. */
  | 'networks_not_calculated'
  | 'observation_unreadable'
  | 'inconsistent_findings'
  | 'out_of_memory'
  | 'too_many_particles'
  | 'unreadable_model_file'
  /** The networks of the request can't be calculated together, whatever the case. */
  | 'networks_do_not_join'
  /** Discretisation can't take a node of this model. */
  | 'not_convertible'
  /** The engine compares two settings of one cause only. */
  | 'needs_treatment'
  /** A node has no usable table. */
  | 'empty_table';
