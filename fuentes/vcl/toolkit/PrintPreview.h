#pragma once
#include <string>

// Knows, while it lives, whether the user asked the printer's dialog for a preview instead of paper. The
// toolkit lets another program show it, and doesn't tell when there is none.
class PrintPreviewWatch {
public:
    PrintPreviewWatch();
    ~PrintPreviewWatch();
    PrintPreviewWatch(const PrintPreviewWatch&) = delete;
    PrintPreviewWatch& operator=(const PrintPreviewWatch&) = delete;

    bool Asked() const { return asked_; }
    static std::string MissingProgram();  // that would show it; "": it is installed

private:
    unsigned signal_;
    unsigned long hook_;
    bool asked_ = false;
};
