#pragma once

// Names for the numbers of a request for a part of an image (TParamsSubTDib).

// `modo_3d`, and `modo` of the view
enum RequestViewMode : int { VIEW_Flat = 0, VIEW_Tilted = 1, VIEW_Scene = 2 };
enum PaintedInto : int { PAINTED_Nothing = 0, PAINTED_Bitmap = 1, PAINTED_Context = 2 };  // `pintado`
