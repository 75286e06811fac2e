#pragma once
#include "files/markup/TItemXML.h"
#include "online/friends/FriendsData.h"

// Reads the elements of the service's replies. What is missing has its default; a number or time that is none
// makes the whole answer false.
bool ReadMyData(const TItemXML& item, OwnData& own);
bool ReadFriends(const TItemXML& item, std::vector<FriendRecord>& friends);
bool ReadMessages(const TItemXML& item, std::vector<MessageRecord>& messages);
bool ReadNumber(const TItemXML& item, const char* name, int& number);  // stays as it was when it is missing
