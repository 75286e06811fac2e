#pragma once
#include "elements/fields/FieldCatalogue.h"

// How one of the log book's fields follows from a field of its flights. It starts at 0.
struct Aggregate {
    enum Rule { kCount, kLargest, kSmallest, kSum, kMean, kPerSecond };

    TEnumCampo field, of_flight;
    Rule rule;
};

const Aggregate* FindAggregate(TEnumCampo field);  // null: it is none
