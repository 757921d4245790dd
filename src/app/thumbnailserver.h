// The mode without windows ("/hidden"): other programs of the user ask for a file's picture in a
// given size and get it back as a packed DIB.
#pragma once

// Serves until a client sends the stop command. False when it cannot begin; the normal start follows then.
bool WindowMainCreate();
