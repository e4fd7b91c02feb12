#pragma once

// What Qt and the graphics driver keep on the disk to show views sooner. On a full disk both crash over it, and Qt then at each start.
namespace ViewCache {

// With hardly any room nothing is kept. Else the driver's cache has its room from the start, whatever fills the disk later.
// To be called before the application object is made.
void heedRoom();

// Compiled views go that are cut off, or that another build of the program has left: Qt would put them together with this one's, and
// whole windows would stay empty. To be called before the first view is made.
void mend();

}
