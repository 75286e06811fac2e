#pragma once
#include <string>
#include <string_view>

// The sentence in which a server says why it refuses: from the exception of a map service, or else the
// heading, the title or the text of a web page, or the message of a JSON reply. One short line; "" when there
// is none.
std::string SentenceOfErrorPage(std::string_view page);

// Whether a reply is text with tags or a JSON object, where a picture was asked for.
bool LooksLikeErrorPage(std::string_view start);
