unit INCH
bestsave on /work/road/examples/dusk/PCB_305.bst
status_file /work/road/examples/dusk/PCB_305.sts
order starburst
rule pcb (tjunction off)
sort smart
bus orthogonal
route 25
clean 2
delete conflicts
write routes /work/road/examples/dusk/PCB_305.rte
write wires /work/road/examples/dusk/PCB_305.w
report class /work/road/examples/dusk/PCB_305.rcl
report conflicts /work/road/examples/dusk/PCB_305.rcf
report corners /work/road/examples/dusk/PCB_305.rcn
report crosstalk /work/road/examples/dusk/PCB_305.rct
report force_via /work/road/examples/dusk/PCB_305.rfv
report group /work/road/examples/dusk/PCB_305.rgr
report length /work/road/examples/dusk/PCB_305.rln
report padstack /work/road/examples/dusk/PCB_305.rps
report placement /work/road/examples/dusk/PCB_305.rpl
report rules /work/road/examples/dusk/PCB_305.rrl
report status /work/road/examples/dusk/PCB_305.rst
report unconnect /work/road/examples/dusk/PCB_305.ruc
report vias /work/road/examples/dusk/PCB_305.rva
quit
