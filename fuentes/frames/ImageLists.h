#pragma once

class TDibIG;
class TImageList;

// Adds a picture, made smaller where it doesn't fit and centred. Answers its index; -1: it is empty.
int Anyade_a_ImageList(TImageList& list, const TDibIG& picture);
