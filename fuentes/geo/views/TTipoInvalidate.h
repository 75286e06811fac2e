#pragma once

// What a change of a view wants repainted.
struct TTipoInvalidate {
    bool imagen = true;    // the picture of the view
    bool paneles = true;   // what the window shows around it
    bool quietly = false;  // only note the change: somebody repaints later
};

inline constexpr TTipoInvalidate InvTodo;
