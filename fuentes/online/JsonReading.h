#pragma once
#include <vector>

#include "files/markup/CJSON.h"

// Reads the replies of servers, whatever their shape: what is missing is null or empty.

inline const CJSON* JsonMember(const CJSON* object, const char* name) {
    return object ? object->GetObjectItem(name) : nullptr;
}

inline DString JsonText(const CJSON& object, const char* name) { return object.GetObjectValueString(name); }

inline std::vector<const CJSON*> JsonItems(const CJSON* array) {
    std::vector<const CJSON*> items;
    for (int i = 0, count = array ? array->GetArraySize() : 0; i < count; i++)
        items.push_back(array->GetArrayItem(i));
    return items;
}
