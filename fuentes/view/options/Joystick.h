#pragma once
#include "base/Vectors.h"

class TValCampo;

// The rows of the options that tell what a joystick does: 80 to 85 its axes, 86 to 89 its buttons, 90 whether
// it is used, 91 the notice that there is none. `aux` is the situation: 0 the 3D simulator, 1 a track that is
// played in 3D, 2 the 3D view, 3 the flat map; others answer false.
//
// A changed axis or button works at once and is stored with row 90.

bool Get_Lista_Campo_Raro_Joystick(int number, VectorP<TValCampo>& values);
bool Retorna_Val_Campo_Global0_Raro_Joystick(int number, TValCampo& val, int which);
bool Modifica_Campo_Global_Raro_Joystick(int number, const TValCampo& val, int which);  // false
bool Campo_Global_Editable_Raro_Joystick(int number, int which);
bool EsVisible_Raro_Joystick(int number, int which);
