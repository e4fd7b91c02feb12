#pragma once

// What the graphics driver keeps on the disk to draw sooner. On a full disk it crashes over it.
namespace ShaderCache {

// With hardly any room nothing is kept. Else the cache has its room from the start, whatever fills the disk later.
// To be called before the application object is made.
void heedRoom();

}
