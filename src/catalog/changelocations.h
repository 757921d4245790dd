// Moves the settings, the catalog and the user's files when other places are chosen for them.
#pragma once

struct StoreLocations;

// GUI thread; the caller saves the settings afterwards. False when a database could not be copied;
// the folders are then as before.
bool changeLocations(const StoreLocations &places);
