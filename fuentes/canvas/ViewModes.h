#pragma once

// How a drawing context turns places into pixels: its `modo`.
enum ViewMode : int { VIEW_Affine = 0, VIEW_Projective = 1, VIEW_3D = 2 };
