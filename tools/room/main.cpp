// kry-room: lists, creates and joins online rooms.
#include "network/rooms/room-command-line.h"

int main(int count, char** words) { return kry::network::room_main(count, words); }
