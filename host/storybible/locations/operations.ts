/*
 * Sorts the location functions into two groups, with the three that write as coordinated; both
 * list names share one reader.
 */
import { getLocations } from '../lists';
import { deleteLocation } from './delete';
import { moveLocation } from './move';
import { saveLocation } from './save';
import { getLatestLocation, getLocationById } from './tree';

export const locationOperations = {
  coordinated: { saveLocation, moveLocation, deleteLocation },
  direct: { getLocations, getLocationsByProject: getLocations, getLocationById, getLatestLocation },
};
