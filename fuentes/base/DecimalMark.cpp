#include "base/DecimalMark.h"

static thread_local bool forPrograms = false;

FiguresForPrograms::FiguresForPrograms(bool really) : before_(forPrograms) { forPrograms |= really; }
FiguresForPrograms::~FiguresForPrograms() { forPrograms = before_; }
bool FiguresForPrograms::Wanted() { return forPrograms; }

char DecimalMark() { return forPrograms || !MarkOfLanguage ? '.' : MarkOfLanguage(); }

DString WithDecimalMark(DString text) {
    const char mark = DecimalMark();
    const CDString& read = text;
    for (int i = 1, end = text.strlen() - 1; mark != '.' && i < end; i++)
        if (read[i] == '.' && Disdigit(read[i - 1]) && Disdigit(read[i + 1])) text[i] = mark;
    return text;
}
