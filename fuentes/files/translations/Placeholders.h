#pragma once

// Whether a translation takes the same printf arguments as its model.
//
// Where the model has no placeholder it is plain text, and a "%" before a blank means nothing in it ("50 %
// off"). Widths, precisions and the order of numbered arguments ("%2$s") may differ.
bool SamePlaceholders(const char* model, const char* text);
